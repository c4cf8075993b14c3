/*
 * Configures the front desk's AI receptionist, the practice's knowledge and its chat widget, and
 * plays two outside events: someone agreeing to a calendar sign-in, and an on-call person falling
 * silent or answering again. Seeding writes the line's fields first, then the records that belong
 * to the whole practice. The on-call actions are drawn from the crisis settings stored on the
 * line, so a change made there alters which people are offered.
 */
import { defaultScreeningConfig } from '#shared/calls/callScreening.ts'
import { crisisConfigOf } from '#shared/calls/crisis.ts'
import type { AiAssistantConfig, LineFaq, PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { lineRecords, setFields } from '#standin/lines.ts'
import { agreeToCalendar } from '#standin/lineSettings.ts'
import { chatWidgetOf } from '#standin/receptionist/chatWidget.ts'
import { unreachablePeople } from '#standin/receptionist/crisis.ts'
import { knowledgeOf } from '#standin/receptionist/practiceKnowledge.ts'

import type { Demo, DemoService } from './demo.ts'
import { DAY, DEMO, minutesAgo } from './demoPractice.ts'

/**
 * The transfer target's id repeats its user_id behind “person:”, both taken from DEMO.owner, so
 * the two can't drift apart.
 */
const ASSISTANT: AiAssistantConfig = {
  enabled: true,
  voice: 'eve',
  greeting: 'Thanks for calling Willow Counseling. How can I help?',
  system_prompt: 'Offer a first visit to new clients. Never discuss anyone’s treatment.',
  booking_enabled: true,
  links_enabled: true,
  actions: [
    {
      id: 'action_1',
      type: 'directions',
      name: 'Directions',
      url: 'https://willowcounseling.example/directions',
      description: 'When someone asks how to find us',
      enabled: true,
    },
  ],
  transfer: {
    enabled: true,
    show_caller_number: true,
    targets: [{ id: `person:${DEMO.owner}`, kind: 'person', user_id: DEMO.owner, when: 'Other providers and courts' }],
  },
  max_call_minutes: 30,
  crisis_keywords: ['suicide', 'kill myself', 'want to die'],
}

/**
 * These answers belong to one line and are stored in its fields; the questions in KNOWLEDGE are
 * the whole practice's.
 */
const ANSWERS: LineFaq[] = [
  { id: 'faq-1', question: 'Where do I park?', answer: 'Behind the building; the gate is open.' },
  { id: 'faq-2', question: 'Can I come by without an appointment?', answer: 'Please call first: the door is locked.' },
]

const KNOWLEDGE: PracticeKnowledge = {
  services: ['Individual therapy', 'Couples counseling', 'Teens'],
  insurance_accepted: ['Aetna', 'Blue Cross Blue Shield', 'Self-pay'],
  custom_info: 'First visits take 75 minutes. Video visits are possible anywhere in Oregon.',
  faqs: [
    { question: 'Do you take new clients?', answer: 'Yes, usually within two weeks.', suggest: true },
    { question: 'What does a visit cost?', answer: 'A visit of 50 minutes costs $160 without insurance.' },
  ],
  help_videos: [
    {
      id: 'video-1',
      title: 'What to expect at a first session',
      url: 'https://www.example.com/first-session',
      about: 'How a first visit goes',
    },
  ],
}

export function receptionistDemo({ world }: DemoService): Demo {
  const frontDesk = () => lineRecords(world).find(({ id }) => id === DEMO.frontDesk)
  // Passes undefined on when the line or its fields are missing, so crisisConfigOf has to cope
  // with that and still give an on-call list.
  const onCall = () => crisisConfigOf(frontDesk()?.fields?.crisis_config).oncall

  return {
    title: 'AI receptionist',
    seed: () => {
      const line = frontDesk()
      // Without the front desk line nothing at all is seeded, not even the practice's knowledge or
      // the widget.
      if (!line) return
      // The lab category is added after the default ones, which stay in place. The const assertion
      // below keeps the action's type as the literal “ring” instead of any string.
      const screening = defaultScreeningConfig()
      const lab = { id: 'lab', name: 'Lab results', description: 'A lab calling with results', action: 'ring' } as const
      setFields(line, {
        ai_assistant_config: ASSISTANT,
        ai_faqs: ANSWERS,
        crisis_config: {
          mode: 'oncall_then_988',
          oncall: [
            { name: 'Dana Reyes', number: '', user_id: DEMO.owner },
            { name: 'Dr. Ines Moreau', number: '+15035550188' },
          ],
          ring_secs: 25,
        },
        call_screening: { ...screening, categories: [...screening.categories, { ...lab, builtin: false }] },
      })
      // Assigning into the stored record keeps any key that KNOWLEDGE doesn't have. The copy is
      // shallow: the lists in the record are the same arrays as in the constant.
      Object.assign(knowledgeOf(world, DEMO.practiceId), KNOWLEDGE)
      // The age is given in minutes, so 40 × DAY puts the widget's creation forty days back.
      Object.assign(chatWidgetOf(world, DEMO.practiceId), {
        enabled: true,
        created_at: minutesAgo(world, 40 * DAY),
        widget_id: 'w_willow',
        avatar_id: 'avatar-2',
        bot_name: 'Willow',
        greeting: 'Hi! Ask me anything about the practice. In an emergency, call 911, or call or text 988.',
        contact_form_enabled: true,
      })
    },
    actions: () => [
      {
        label: 'Agree to the calendar sign-in that Kivo opened',
        run: () => {
          // A missing line means that no sign-in was waiting, and the message then tells the user
          // which button comes first.
          const line = agreeToCalendar(world)
          return line ? `${line.displayName} is connected.` : 'Press “Connect” in a line’s calendar settings first.'
        },
      },
      ...onCall().map(({ name }) => {
        // This list is changed in place and holds names, so a person's name is the key here: two
        // on-call people with the same name would go silent together.
        const silent = unreachablePeople(world)
        const answers = !silent.includes(name)
        return {
          label: answers ? `${name} stops answering crisis calls` : `${name} answers crisis calls again`,
          run: () => {
            // Someone who answers is added to the list; someone silent is cut out at their index.
            // With one name in it, indexOf gives 0 and splice(0, 1) leaves the list empty.
            if (answers) silent.push(name)
            else silent.splice(silent.indexOf(name), 1)
            return 'The next test of the crisis calls shows it.'
          },
        }
      }),
    ],
  }
}
