/*
 * Checks how practice details and per-line choices become the records a line stores. The routing
 * table and the forwardNumber test cover where calls go, the replyRules tests cover automatic
 * texts, and the last two cover the AI record, from which hours and services are also read back.
 * Plain objects go in and the returned records are compared, with much of the weight on stored
 * settings that must survive a change elsewhere.
 */
import { expect, test } from 'vitest'

import { PRACTICE_PRESETS } from '#renderer/receptionist/practicePresets.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { AutoReplyRules } from '#shared/lines/lineSettings.ts'
import type { AiAssistantConfig } from '#shared/practice/receptionist.ts'

import {
  assistantConfig,
  forwardNumber,
  practiceInfoFrom,
  replyRules,
  routingRule,
  withPracticeInfo,
  type EditedInfo,
  type RoutingChoice,
} from './practiceInfo.ts'

/**
 * The same opening hours as SLOT, which has the form the records store them in.
 */
const WEEK = { days: ['mon', 'tue'], start: '09:00', end: '17:00' }
const OFFICE = '+15035550100'
const MOBILE = '+15035550101'
const SLOT = { days: ['mon', 'tue'], start_time: '09:00', end_time: '17:00' }

test.each<{ why: string; stored?: ForwardingRule; choice: RoutingChoice; days?: string[]; gives: ForwardingRule }>([
  {
    why: 'a new line rings during its hours, here too',
    choice: { open: 'ring', closed: 'voicemail' },
    gives: { ring_targets: 'both', default_mode: 'voicemail', schedule: [{ ...SLOT, mode: 'ring' }] },
  },
  {
    why: 'a temporary forward, the ring targets and later slots survive',
    stored: {
      ring_targets: 'mobile',
      temporary_forward: { forward_to: MOBILE },
      schedule: [
        { ...SLOT, mode: 'ring' },
        { days: ['sat'], start_time: '09:00', end_time: '12:00', mode: 'ai' },
      ],
    },
    choice: { open: 'voicemail', closed: 'voicemail' },
    gives: {
      ring_targets: 'mobile',
      temporary_forward: { forward_to: MOBILE },
      default_mode: 'voicemail',
      schedule: [
        { ...SLOT, mode: 'voicemail' },
        { days: ['sat'], start_time: '09:00', end_time: '12:00', mode: 'ai' },
      ],
    },
  },
  {
    why: 'two numbers stay apart while the field is untouched',
    stored: {
      default_mode: 'forward',
      default_forward_to: MOBILE,
      schedule: [{ ...SLOT, mode: 'forward', forward_to: OFFICE }],
    },
    choice: { open: 'forward', closed: 'forward' },
    gives: {
      ring_targets: 'both',
      default_mode: 'forward',
      default_forward_to: MOBILE,
      schedule: [{ ...SLOT, mode: 'forward', forward_to: OFFICE }],
    },
  },
  {
    why: 'without a day the choice for business hours always applies',
    choice: { open: 'forward', closed: 'ring', forwardTo: OFFICE },
    days: [],
    gives: { ring_targets: 'both', default_mode: 'forward', default_forward_to: OFFICE },
  },
])('routingRule: $why', ({ stored = {}, choice, days = WEEK.days, gives }) => {
  // toEqual fails on a leftover key, so a number or schedule that should have gone is noticed. In
  // the last case days is empty: default_mode takes the open choice, forward, instead of the
  // closed choice, ring, and no slot is written.
  expect(routingRule(stored, choice, { ...WEEK, days })).toEqual(gives)
})

test('forwarding after hours only needs a number too', () => {
  expect(forwardNumber({}, { open: 'ring', closed: 'forward' }, 'closed')).toBeNull()
  expect(forwardNumber({}, { open: 'ring', closed: 'forward', forwardTo: OFFICE }, 'closed')).toBe(OFFICE)
})

test('switching both replies off leaves replies by keyword and the stored hours alone', () => {
  const off = { enabled: false, message: 'Closed' }
  const stored: Partial<AutoReplyRules> = {
    enabled: true,
    custom_rules: [{ name: 'Parking', enabled: true, message: 'Behind the house', trigger: 'keyword' }],
    after_hours: { ...off, schedule: [{ ...SLOT, end_time: '15:00' }] },
    cooldown_minutes: 240,
  }
  // The stored record and its Parking rule are both enabled, which keeps enabled true. The end at
  // 15:00 survives WEEK's 17:00 because the last argument says the hours weren't edited.
  expect(replyRules(stored, { acknowledgment: off, after_hours: off }, WEEK, false)).toEqual({
    ...stored,
    acknowledgment: off,
  })
  // With no stored slot there is nothing to keep, so WEEK becomes the schedule even though it
  // wasn't edited.
  expect(replyRules({}, { acknowledgment: off, after_hours: off }, WEEK, false)).toMatchObject({
    enabled: false,
    after_hours: { schedule: [SLOT] },
  })
})

test('without an opening day the reply for closed hours stays off, since it would answer every text', () => {
  const on = { enabled: true, message: 'Closed' }
  const replies = { acknowledgment: { ...on, enabled: false }, after_hours: on }
  // The acknowledgment is off as well, so once the closed reply is forced off nothing keeps the
  // whole record on.
  expect(replyRules({}, replies, { ...WEEK, days: [] }, true)).toMatchObject({
    enabled: false,
    after_hours: { enabled: false },
  })
  expect(replyRules({}, replies, WEEK, true)).toMatchObject({ enabled: true, after_hours: on })
})

test('what was entered about the practice is read back, without turning on an AI that was never set up', () => {
  const before = practiceInfoFrom({ business: {}, rule: { schedule: [{ ...SLOT, mode: 'ring' }] }, assistant: {} })
  // The empty list matters: it is stored as the text for never open and has to come back as no
  // days.
  for (const days of [['sat'], []]) {
    const info = { ...before, hours: { days, start: '10:00', end: '14:00' }, services: ['EMDR'] }
    const stored = withPracticeInfo({}, info)
    expect(stored.enabled).toBe(false)
    expect(practiceInfoFrom({ business: {}, rule: {}, assistant: stored })).toMatchObject({
      hours: { days },
      services: ['EMDR'],
    })
  }
  // An existing prompt counts as set up, so a record without its own enabled value comes out on.
  expect(withPracticeInfo({ system_prompt: 'Be brief' }, before)).toMatchObject({ enabled: true })
})

test('the AI keeps what it was told elsewhere, and a new one knows the words of a crisis', () => {
  const [preset] = PRACTICE_PRESETS
  const choice = { enabled: true, greeting: 'Hello', voice: 'eve', language: 'en' }
  // The edits go in twice: merged into info as current values, and alone, since assistantConfig
  // replaces hours or an address that are already stored only when the edits name them.
  const save = (assistant: AiAssistantConfig, edited: EditedInfo = {}, practiceType = '') => {
    const info = { ...practiceInfoFrom({ business: { street: '1 Elm St' }, rule: {}, assistant }), ...edited }
    return assistantConfig(assistant, { ...choice, practiceType }, { info, edited, practiceName: 'Willow' })
  }
  const stored = {
    system_prompt: 'Be brief',
    crisis_keywords: ['help'],
    max_call_minutes: 7,
    knowledge_base: {
      hours: 'By appointment',
      address: '9 Oak St, Salem',
      services: ['EMDR'],
      custom_info: 'Ring twice',
    },
  }
  // The business street, 1 Elm St, doesn't displace the stored address while no address field was
  // edited.
  expect(save(stored)).toMatchObject(stored)
  expect(save(stored, { hours: WEEK, street: '2 Fir St' }).knowledge_base).toMatchObject({
    hours: 'Mon, Tue 09:00–17:00',
    address: '2 Fir St',
    services: ['EMDR'],
    custom_info: 'Ring twice',
  })
  // An empty record takes its crisis words from the assistant defaults; the preset brings the type
  // and the instructions.
  expect(save({}, {}, preset?.key)).toMatchObject({
    crisis_keywords: expect.arrayContaining(['suicide']),
    practice_type: preset?.key,
    system_prompt: preset?.systemPrompt,
    knowledge_base: { practice_name: 'Willow', address: '1 Elm St' },
  })
})
