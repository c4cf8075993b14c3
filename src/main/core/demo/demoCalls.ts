/*
 * Holds fifteen invented phone calls for the demo data, spread over two lines and the past week.
 * The list is plain data: times are given as ages in milliseconds, so it needs no clock, and
 * whoever uses it has to set them against a current time. Transcripts are put together by turns()
 * while the module loads.
 */
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'

import { BILLING, type DemoLine, FRONT_DESK } from './demoTexts.ts'

/**
 * Each of these occurs in the list at least once, so a new outcome should come with a call that
 * shows it.
 */
type Outcome = 'answered' | 'missed' | 'voicemail' | 'ai_handled' | 'crisis_escalated'

interface DemoCall {
  id: string
  line: DemoLine
  /**
   * Tells whose number phone is: the caller's when inbound, the called party's when outbound.
   */
  direction: 'inbound' | 'outbound'
  phone: string
  /**
   * 0 for the missed calls, which had no conversation.
   */
  seconds: number
  outcome: Outcome
  /**
   * How long ago the call was, in milliseconds: DAY_MS + HOUR_MS is 25 hours. heardAge counts back
   * from the same moment, so it must be smaller than age. call_15 came in 7 days ago and was heard
   * 5 days ago, two days after the call; call_5 and call_11 leave heardAge out and count as not
   * heard.
   */
  age: number
  /** When a voicemail was heard. */
  heardAge?: number
  /**
   * Present, together with a summary, on the calls that the AI took, including the escalated one.
   * Each turn starts with 'AI: ' or 'Caller: '.
   */
  transcript?: string
  summary?: string
}

/**
 * Puts an empty line between the turns: two turns become one string with two line breaks in the
 * middle.
 */
const turns = (...lines: string[]) => lines.join('\n\n')

/**
 * Ordered from the newest call to the oldest, with ids counting up in the same order. The ids have
 * to stay unique. +16175550135 appears twice, in call_5 and call_14, so one number has a history
 * of an outbound call and a later voicemail. The numbers are from the 555-01xx range, which is set
 * aside for fiction.
 */
export const CALLS: DemoCall[] = [
  {
    id: 'call_1',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550131',
    seconds: 214,
    outcome: 'answered',
    age: HOUR_MS,
  },
  {
    id: 'call_2',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550141',
    seconds: 96,
    outcome: 'ai_handled',
    age: 2 * HOUR_MS,
    transcript: turns(
      'AI: Thank you for calling Willow. How can I help?',
      'Caller: I’d like to know whether you see teenagers.',
      'AI: Yes, from age 13. Would you like someone to call you back?',
      'Caller: Please, after four.',
    ),
    summary: 'Asks about visits for a teenager and would like a call after 4 pm.',
  },
  {
    id: 'call_3',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550142',
    seconds: 0,
    outcome: 'missed',
    age: 3 * HOUR_MS,
  },
  {
    id: 'call_4',
    line: FRONT_DESK,
    direction: 'outbound',
    phone: '+15125550133',
    seconds: 121,
    outcome: 'answered',
    age: 4 * HOUR_MS,
  },
  {
    id: 'call_5',
    line: BILLING,
    direction: 'inbound',
    phone: '+16175550135',
    seconds: 38,
    outcome: 'voicemail',
    age: 5 * HOUR_MS,
  },
  {
    id: 'call_6',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550143',
    seconds: 173,
    outcome: 'crisis_escalated',
    age: DAY_MS + HOUR_MS,
    transcript: turns(
      'AI: Thank you for calling Willow. How can I help?',
      'Caller: I’m not doing well tonight and don’t want to be alone.',
      'AI: I’m glad you called. I’m connecting you with a person right now. Please stay on the line.',
      'Caller: Okay. I’ll stay.',
    ),
    summary: 'Caller in distress, connected with the person on call.',
  },
  {
    id: 'call_7',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550144',
    seconds: 82,
    outcome: 'ai_handled',
    age: DAY_MS + 2 * HOUR_MS,
    transcript: turns(
      'AI: Thank you for calling Willow. How can I help?',
      'Caller: I need to move my visit on Friday.',
      'AI: I’ll pass that on. Which days suit you?',
      'Caller: Monday or Tuesday morning.',
    ),
    summary: 'Wants to move Friday’s visit to Monday or Tuesday morning.',
  },
  {
    id: 'call_8',
    line: FRONT_DESK,
    direction: 'outbound',
    phone: '+15125550132',
    seconds: 305,
    outcome: 'answered',
    age: DAY_MS + 3 * HOUR_MS,
  },
  {
    id: 'call_9',
    line: BILLING,
    direction: 'inbound',
    phone: '+16175550136',
    seconds: 0,
    outcome: 'missed',
    age: DAY_MS + 4 * HOUR_MS,
  },
  {
    id: 'call_10',
    line: BILLING,
    direction: 'inbound',
    phone: '+16175550145',
    seconds: 64,
    outcome: 'ai_handled',
    age: DAY_MS + 5 * HOUR_MS,
    transcript: turns(
      'AI: Thank you for calling Willow Billing. How can I help?',
      'Caller: I never got a receipt for my last payment.',
      'AI: I’ll ask for it to be sent again. Is your email address still the same?',
      'Caller: Yes, it is.',
    ),
    summary: 'Asks for the receipt of the last payment once more.',
  },
  {
    id: 'call_11',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550146',
    seconds: 45,
    outcome: 'voicemail',
    age: 3 * DAY_MS,
  },
  {
    id: 'call_12',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550147',
    seconds: 0,
    outcome: 'missed',
    age: 4 * DAY_MS,
  },
  {
    id: 'call_13',
    line: FRONT_DESK,
    direction: 'inbound',
    phone: '+15125550148',
    seconds: 71,
    outcome: 'ai_handled',
    age: 5 * DAY_MS,
    transcript: turns(
      'AI: Thank you for calling Willow. How can I help?',
      'Caller: Do you take my insurance?',
      'AI: Someone from the front desk can check that with you. May they call this number?',
      'Caller: Yes, any morning.',
    ),
    summary: 'Wants to know whether the practice takes their insurance.',
  },
  {
    id: 'call_14',
    line: BILLING,
    direction: 'outbound',
    phone: '+16175550135',
    seconds: 158,
    outcome: 'answered',
    age: 6 * DAY_MS,
  },
  {
    id: 'call_15',
    line: BILLING,
    direction: 'inbound',
    phone: '+16175550149',
    seconds: 27,
    outcome: 'voicemail',
    age: 7 * DAY_MS,
    heardAge: 5 * DAY_MS,
  },
]
