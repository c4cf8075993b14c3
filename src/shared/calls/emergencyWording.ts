// What both processes say and refuse around emergency numbers. `emergencyCodeOf` in phone.ts recognises them.
import { digitsOf, type EmergencyCode, emergencyCodeOf } from '#shared/clients/phone.ts'
import { oneOf } from '#shared/values/read.ts'

const STAGING_911_REFUSAL = 'Staging cannot dial 911. Use 933 to test.'

/** Only the production build ever dials 911. */
export const emergencyBuildRefusal = (code: string, production: boolean): string | null =>
  code === '911' && !production ? STAGING_911_REFUSAL : null

/** What the service says of a line's emergency calls; anything else says nothing. */
export const emergencyCallsOf = (value: unknown) => oneOf(['blocked_demo', 'allowed'], value)
export type EmergencyCalls = NonNullable<ReturnType<typeof emergencyCallsOf>>

export const DEMO_EMERGENCY_MESSAGE =
  'Emergency calls are turned off on this demo account. In an emergency, call 911 from your own phone.'
const DEMO_EMERGENCY_CODE = 'EMERGENCY_CALLS_OFF_DEMO'
const LIFELINE_DIGITS: readonly string[] = ['8002738255', '18002738255']

/** Takes a dialled number or a SIP address. */
export function isDemoBlockedNumber(raw: string | null | undefined): boolean {
  const [user = ''] = (raw ?? '')
    .trim()
    .replace(/^sips?:/i, '')
    .split(/[@;]/)
  if (!/^[\d+\s().-]+$/.test(user)) return false
  const digits = digitsOf(user)
  return emergencyCodeOf(user) !== null || /^1?112$/.test(digits) || LIFELINE_DIGITS.includes(digits)
}

export const demoEmergencyRefusal = (number: string, calls: EmergencyCalls | null): string | null =>
  calls === 'blocked_demo' && isDemoBlockedNumber(number) ? DEMO_EMERGENCY_MESSAGE : null

export const isDemoEmergencyRefusal = (message: string): boolean =>
  message.includes(DEMO_EMERGENCY_MESSAGE) || message.includes(DEMO_EMERGENCY_CODE)

/** Every failed emergency call tells the person what to do instead. */
export function emergencyFailureText(code: EmergencyCode, reason: string): string {
  const why = reason.trim().replace(/\.+$/, '') || `The call to ${code} didn’t go through`
  return `${why}. Dial ${code} from a phone.`
}

export const textRefusalFor = (raw: string): string | null => {
  const code = emergencyCodeOf(raw)
  return code && code !== '711' ? `Texting ${code} isn’t available from Kivo. Call ${code} instead.` : null
}

/** Whether the service refused a text because it was meant for an emergency number. */
export const isEmergencyTextRefusal = (code: string | null | undefined): boolean =>
  /emergency|crisis|n11|911|988/i.test(code ?? '')

const showsE911Notice = (code: string): boolean => code === '911' || code === '933'

function e911NoticeText(address: string | null | undefined): string {
  const place = (address ?? '').trim().replace(/[.\s]+$/, '')
  return place
    ? `Calls to 911 send ${place}. Somewhere else? Tell the dispatcher where you are.`
    : 'This line has no 911 address on this computer. Tell the dispatcher where you are.'
}

export const e911NoticeFor = (code: string, address: string | null | undefined): string | null =>
  showsE911Notice(code) ? e911NoticeText(address) : null

export function emergencyAlertText(
  who: string | null | undefined,
  line: string | null | undefined,
  code: EmergencyCode,
): string {
  const on = line?.trim() ? ` on ${line.trim()}` : ''
  return `${who?.trim() || 'Someone'}${on}${code === '933' ? ' made a 911 test call (933)' : ' called 911'}`
}

export const EMERGENCY_TEXT = {
  firstRunTitle: 'Your 911 location',
  firstRunIntro:
    'Before you get a number, confirm where this office is. If someone calls 911 from Kivo on this computer, this address goes with the call.',
  firstRunAddressLabel: 'Office address',
  firstRunAddressHint: (place: string) =>
    `From ${place}. Use the street address where you work, with the suite or floor.`,
  howTitle: 'How 911 works in Kivo',
  how: [
    'On this computer, 911 calls go out on your Kivo line and send this address.',
    'Working somewhere else? 911 from Kivo still sends this address, so tell the dispatcher where you are, or dial 911 from a phone.',
    'If the power or internet is out, this computer can’t call 911. Use a phone.',
    'On the phone app, 911 opens your phone’s own dialer and uses your mobile carrier.',
    'When anyone at your practice calls 911, you and your admins are told on every computer where Kivo is open and connected.',
    '988 and 711 also work from every line. These calls are free.',
  ],
  acknowledge:
    'I’ve read the E911 advisory. I’ll keep our locations current, put a 911 label by each computer and phone that uses Kivo, and tell my team and our clients to call 911 or 988 directly in an emergency.',
  readAdvisory: 'Read the E911 advisory',
  printLabel: 'Print the 911 label',
  firstRunNext: 'Next: pick your practice number',
  firstRunSave: 'Save and continue',
  firstConfirmTitle: 'Are you at the office?',
  firstConfirmBody: (address: string) => `If you call 911 from this computer, Kivo sends ${address}.`,
  confirmTitle: 'Are you still at the office?',
  confirmBody: (address: string) => `Your network changed. If you call 911 from this computer, Kivo sends ${address}.`,
  confirmAway: 'I’m somewhere else',
  confirmHere: 'Yes, I’m here',
  lockButton: 'Emergency call 911',
  lockTestButton: 'Emergency test call 933',
  cannotCall: 'This computer can’t call 911 right now. Use a phone.',
  abroadTitle: 'Calls outside the US are off',
  abroadBody: 'Your practice can only call US numbers. This keeps your account safe from fraud.',
  abroadNote: 'Need to call abroad? Contact support. 911, 988 and 711 always work.',
} as const

/** What `EmergencyBanner` says in each state of this computer's emergency calling. */
export const EMERGENCY_COPY = {
  locationUnconfirmed: {
    text: 'Confirm your 911 location. 911 calls from this computer send your line’s registered address. Somewhere else? Dial 911 from a phone.',
    action: 'Confirm',
  },
  offline: {
    text: 'You’re offline. Calls can’t ring this computer, and new messages arrive when you’re back. 911 needs a phone right now.',
  },
  helpEmergency: {
    text: 'Call 911. For a mental health crisis, call or text 988. Kivo support can’t help in an emergency.',
  },
  noCallsHere: { text: EMERGENCY_TEXT.cannotCall },
} as const satisfies Record<string, { text: string; action?: string }>

export type EmergencySlot = keyof typeof EMERGENCY_COPY
