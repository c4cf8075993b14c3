/*
 * Plays visitors of the practice's website chat. Seeding adds two finished conversations, one that
 * only asks and one that also leaves contact details. The actions keep no visitor between clicks:
 * each looks for the latest active chat in the world, so questions asked one after another join
 * the same conversation until the visitor leaves.
 */
import { playVisitor, webChats } from '#standin/receptionist/webChats.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { DAY, DEMO, worldAgo } from './demoPractice.ts'

function seed(world: World): void {
  const browsing = playVisitor(worldAgo(world, 3 * DAY), DEMO.practiceId)
  browsing.ask('Is there parking?', 'Yes, there is free parking behind the building, and the entrance is step-free.')
  browsing.leave()

  const asking = playVisitor(worldAgo(world, 95), DEMO.practiceId)
  asking.ask(
    'Hi, do you see couples? We’ve never done this before.',
    'We do. Dana Reyes sees couples on Tuesdays and Thursdays, in person or by video.',
    { kind: 'video', title: 'What to expect at a first session', url: 'https://www.example.com/first-session' },
  )
  asking.ask(
    'Anything after 5?',
    'Evening times open up now and then. Leave your number and the front desk will call you.',
  )
  asking.leaveDetails({ name: 'Lena Okoro', phone: '+15035550133', message: 'Couples session, evenings if possible.' })
  asking.leave()
}

export function webChatDemo({ world }: DemoService): Demo {
  const chatting = () =>
    webChats(world).findLast(({ practiceId, status }) => practiceId === DEMO.practiceId && status === 'active')
  // With no active chat the third argument is undefined and a new visitor starts, as in seeding.
  const visitor = () => playVisitor(world, DEMO.practiceId, chatting())

  const leaveDetails = {
    label: 'Leave details and go',
    fields: [
      { name: 'name', label: 'Name', value: 'Marcus Webb' },
      { name: 'phone', label: 'Phone', value: '+15035550128' },
    ],
    run: ({ name = '', phone = '' }: Record<string, string>) => {
      // One visitor is held for both steps. `visitor()` searches for an active chat on each call,
      // so a second call after `leave()` could pick another chat or start a new one.
      const playing = visitor()
      playing.leave()
      playing.leaveDetails({ name, phone, message: 'Please call me back.' })
      return 'The visitor has left their details.'
    },
  }

  return {
    title: 'Website chat',
    seed: () => seed(world),
    actions: () => [
      {
        label: 'Ask the assistant',
        fields: [{ name: 'question', label: 'Question', value: 'Are you taking new clients?' }],
        run: ({ question = '' }) => {
          // The reply is fixed, whatever the question says.
          visitor().ask(question, 'The front desk can tell you. Leave your number and they will call you.')
          return 'A visitor is chatting. Kivo shows it when you return to its window.'
        },
      },
      ...(chatting() ? [leaveDetails] : []),
    ],
  }
}
