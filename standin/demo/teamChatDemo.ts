/*
 * Plays a team's conversation into the past and then lets the colleague write new messages in the
 * present. Seeding creates the channels first, since the messages need their ids, and posts each
 * message in a world set back by some minutes. The actions post in the current world through one
 * shared helper, which differs only in whom it addresses and mentions.
 */
import { createTeamChannel, postTeamMessage, teamRecords } from '#standin/teamChat.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { DAY, DEMO, HOUR, worldAgo } from './demoPractice.ts'

const SAM = { id: DEMO.colleague, name: 'Sam Okafor' }
const DANA = { id: DEMO.owner, name: 'Dana Reyes' }

/**
 * The timeout's callback cannot run before this function has returned, so its single signal goes
 * out when all channels and messages are in place. It uses the present `world`, unlike the posts
 * below.
 */
function seed(world: World): void {
  // What is played in the past tells nobody.
  setTimeout(() =>
    world.signal({ type: 'envelope:new', content_type: 'team_message' }, { practiceId: DEMO.practiceId }),
  )
  const channel = (name: string, visibility: 'general' | 'private', members: string[] = []) =>
    createTeamChannel(worldAgo(world, 30 * DAY), DEMO.practiceId, {
      name,
      visibility,
      members,
      created_by: DANA.id,
    })
  // Times are minutes before now, and the calls below run from oldest to newest. An answer at 4 *
  // HOUR + 50 comes ten minutes after the question at 5 * HOUR.
  const say = (
    who: typeof SAM,
    minutes: number,
    to: Parameters<typeof postTeamMessage>[3],
    body: string,
    mentions: string[] = [],
  ) => postTeamMessage(worldAgo(world, minutes), DEMO.practiceId, who, to, { body, mentions })

  const general = { channelId: channel('General', 'general').id }
  const supervision = { channelId: channel('Supervision', 'private', [SAM.id]).id }
  say(
    DANA,
    2 * DAY + 3 * HOUR,
    general,
    'The new waiting-room chairs come on Thursday morning. Can someone let them in?',
  )
  say(SAM, 2 * DAY + 2 * HOUR, general, 'I’m here from 8, I’ll do it.')
  say(SAM, DAY + 4 * HOUR, general, 'Reminder: we close at noon on the 31st. The greeting is already changed.')
  say(DANA, DAY + HOUR, supervision, 'Notes for Friday are in the shared folder. Bring one case each.')
  say(DANA, 5 * HOUR, { recipientId: SAM.id }, 'Could you check whether Priya’s intake packet came back?')
  say(SAM, 4 * HOUR + 50, { recipientId: DANA.id }, 'It did, an hour ago. Signed and complete.')
  say(SAM, 35, { recipientId: DANA.id }, 'Jordan asked for a later time on Thursday. I offered 4 pm.')
  // The "@" in the words and the id in `mentions` are passed separately; a changed name in the
  // text does not change who is mentioned.
  say(SAM, 20, general, '@Dana Reyes the insurance line called back, they need your NPI.', [DANA.id])
  say(SAM, 12, { lineId: DEMO.frontDesk }, 'Two callbacks left from this morning, I’m taking them now.')
}

export function teamChatDemo({ world }: DemoService): Demo {
  const general = () => teamRecords(world).channels.find(({ name }) => name === 'General')?.id ?? null
  const message = { name: 'body', label: 'Message', value: 'Your 3 o’clock is here.' }
  // `to` is a function so that the General channel is looked up when the action runs, not when the
  // list of actions is built.
  const sends =
    (to: () => Parameters<typeof postTeamMessage>[3], mentions: string[] = []) =>
    (values: Record<string, string>) => {
      postTeamMessage(world, DEMO.practiceId, SAM, to(), { body: values.body, mentions })
      return 'Sam has written.'
    }
  return {
    title: 'Team chat',
    seed: () => seed(world),
    actions: () => [
      { label: 'Sam writes to Dana', fields: [message], run: sends(() => ({ recipientId: DANA.id })) },
      {
        label: 'Sam mentions Dana in General',
        fields: [message],
        run: sends(() => ({ channelId: general() }), [DANA.id]),
      },
      {
        label: 'Sam writes to the front desk’s team',
        fields: [message],
        run: sends(() => ({ lineId: DEMO.frontDesk })),
      },
    ],
  }
}
