/*
 * Checks the order in which a start stores things, and when instructions are added before a chat
 * is turned on, with the therapy preset as the example.
 */
import { expect, test } from 'vitest'

import { AGENT_TYPE_PRESETS } from './chatPresets.ts'
import { missingInstructions, startChat } from './startChat.ts'

const { instructions, defaults } = AGENT_TYPE_PRESETS.therapy
/**
 * The three possible saves of a chat's settings. `FIRST` is for a chat that was never started, and
 * also lets visitors leave a message.
 */
const OFF = { enabled: false }
const ON = { ...defaults, enabled: true }
const FIRST = { ...defaults, contact_form_enabled: true, enabled: true }

// An empty config has nothing to turn off, so its start begins with the instructions.
test.each([
  { refused: null, config: { enabled: true }, sends: [OFF, instructions, ON] },
  { refused: null, config: {}, sends: [instructions, FIRST] },
  { refused: OFF, config: { enabled: true }, sends: [OFF] },
  { refused: instructions, config: { enabled: true }, sends: [OFF, instructions] },
])(
  'a start goes no further than a refused step, and turns the chat on last: %#',
  async ({ refused, config, sends }) => {
    const sent: unknown[] = []
    // Records the value before answering, so a refused step still appears in `sent`.
    const isStored = (value: unknown) => {
      sent.push(value)
      return JSON.stringify(value) !== JSON.stringify(refused)
    }
    const started = startChat('therapy', config, {
      saveChat: async (changes) => isStored(changes),
      saveInstructions: async (text) => {
        if (!isStored(text)) throw new Error('refused')
      },
    })
    // Refused instructions reject the start, while a refused chat save resolves to false; both
    // count as not turned on.
    expect(await started.catch(() => false)).toBe(refused === null)
    expect(sent).toEqual(sends)
  },
)

// The medical instructions name 911 but not 988, so they don't suffice for a therapy greeting.
test.each([
  { why: 'a start stopped halfway', config: defaults, stored: '', gives: instructions },
  {
    why: 'those of another type name another number',
    config: { greeting: defaults.greeting },
    stored: AGENT_TYPE_PRESETS.medical.instructions,
    gives: instructions,
  },
  { why: 'reworded ones still name the number', config: defaults, stored: 'In a crisis: 988.', gives: null },
  { why: 'started from scratch', config: AGENT_TYPE_PRESETS.custom.defaults, stored: '', gives: null },
])('before the chat is turned on, its instructions are completed: $why', ({ config, stored, gives }) =>
  expect(missingInstructions(config, stored)).toBe(gives),
)

test('no first message is longer than its field allows', () => {
  for (const preset of Object.values(AGENT_TYPE_PRESETS)) expect(preset.defaults.greeting.length).toBeLessThan(301)
})
