import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { CarrierHelpPage } from '#shared/calls/carrierHelp.ts'

import type { SourceVariant } from './sources.ts'

/** A field of the request that a guide says how to fill in. */
export type GuideField = 'account_number' | 'pin' | 'btn' | 'address' | 'signer' | 'proof'

export type ShotKey =
  | 'gv-1-settings-account'
  | 'gv-2-unlock-dialog'
  | 'gv-3-number-unlocked'
  | 'gv-4-voicemail-pin'
  | 'att-1-transfer-pin'
  | 'att-2-bill-account-number'
  | 'vz-1-transfer-pin'
  | 'tmo-1-transfer-pin'
  | 'bill-generic-fields'

export interface HelpLink {
  label: string
  url: string
}

export interface GuideItem {
  id: string
  title: string
  body: string
  /** Replaces `body` beside the field that the item is for. */
  panel?: string
  /** Where the answer goes. */
  goesIn: string
  field: GuideField | null
  link?: HelpLink
  shots?: readonly ShotKey[]
  /** Which of `shots` is the thumbnail; the first by default. */
  thumb?: ShotKey
  shotLabel?: string
}

/** What to keep at the old carrier until move day. */
export interface KeepNote {
  main: string
  sub: string
}

export interface PortingGuide {
  source: string | null
  variant: string | null
  /** The company inside sentences; "your provider" or "your phone company" where it has no name. */
  carrier: string
  title: string
  subtitle: string
  items: readonly GuideItem[]
  keep: KeepNote
  /** Shown first when the carrier publishes nothing and has to be called. */
  honest?: string
  /** What to say on that call, in curly quotes. */
  script?: string
  switchVariant?: { label: string; to: SourceVariant }
}

export interface GuideContext {
  /** As displayed. */
  phone: string
  fax: boolean
  wireless?: boolean
}

/** How the account and address forms ask for what this carrier has. */
export interface AccountHints {
  heading: string
  intro: string
  accountPrefill: string | null
  accountNote: string | null
  accountHint: string
  pinLabel: string
  pinHint: string
  pinRequired: boolean
  btnPrefill: string | null
  otherNumbersDefault: boolean | null
  addressHint: string | null
  /** A second secret besides the transfer PIN. */
  passcode: { label: string; hint: string } | null
  username: { label: string; hint: string } | null
}

/** This carrier's own advice on what it sent back. Where there is none, the service's advice stands. */
export interface CarrierFixes {
  pin?: {
    label?: string
    placeholder?: string
    /** `madeOn` ends the sentence on how long a PIN lasts; it is empty when nobody knows when this one was made. */
    how: (madeOn: string) => string
  }
  accountNumber?: string
  /** Where to read the name and the address exactly as the carrier has them. */
  onFile?: { name?: string; address: string }
  signer?: string
  proof?: string
}

/** All that Kivo knows about moving a number away from one company, or from one kind of its accounts. */
export interface Carrier {
  guide: (context: GuideContext) => Omit<PortingGuide, 'source' | 'variant'>
  hints: (phone: string) => Partial<AccountHints>
  fixes?: CarrierFixes
}

export const numberWord = ({ fax }: Pick<GuideContext, 'fax'>) => (fax ? 'fax number' : 'number')

/** Where an answer goes, as the checklist says it. */
export const GOES = {
  account: { field: 'account_number', goesIn: 'Account number (step 3)' },
  pin: { field: 'pin', goesIn: 'PIN (step 3)' },
  btn: { field: 'btn', goesIn: 'Billing telephone number (step 3)' },
  address: { field: 'address', goesIn: 'Address and signer (step 4)' },
  serviceAddress: { field: 'address', goesIn: 'Service address (step 4)' },
  proof: { field: 'proof', goesIn: 'Proof of the number (step 6)' },
  nowhere: { field: null, goesIn: 'Nothing to type' },
} as const satisfies Record<string, Pick<GuideItem, 'field' | 'goesIn'>>

export const ACCOUNT_AND_ADDRESS = 'Carrier account and Address (steps 3–4)'

export const GENERIC_BILL = { shots: ['bill-generic-fields'], shotLabel: 'Where to look' } as const

export const helpLink = (page: CarrierHelpPage, label: string): HelpLink => ({
  label,
  url: kivoConfig.carrierHelpUrls[page],
})

export const billItem = (body: string): GuideItem => ({ id: 'bill', title: 'A recent bill', body, ...GOES.proof })

export const anyBill = (company: string) =>
  billItem(
    `From the last 30 days, showing this number. No bill? A screenshot of your ${company} online account that shows the number works too.`,
  )

export const keepLine = (company: string, { fax }: Pick<GuideContext, 'fax'>, sub: string): KeepNote => ({
  main: `Keep your ${company} service until move day. ${fax ? 'Faxes keep arriving' : 'Calls keep ringing'} there, and we’ll email you the date.`,
  sub,
})

interface CompanyWords extends Pick<PortingGuide, 'items' | 'honest' | 'script' | 'switchVariant'> {
  kind: string
  keep: string
}

export const companyGuide = (
  company: string,
  context: GuideContext,
  { kind, keep, ...rest }: CompanyWords,
): ReturnType<Carrier['guide']> => ({
  carrier: company,
  title: `What to get from ${company}`,
  subtitle: `${company} · ${kind}`,
  keep: keepLine(company, context, keep),
  ...rest,
})

/** What to say to a company that publishes none of this. */
export const callScript = (context: GuideContext) =>
  `“I’m moving my ${numberWord(context)} ${context.phone} to a new provider. Can you give me the account number, any port-out PIN, and the service address you have on file?”`
