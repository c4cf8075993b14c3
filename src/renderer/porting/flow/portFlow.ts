import type { FixField } from '#renderer/porting/guides/fixHelp.ts'
import { GUIDE_STEPS, type GuideStepKey } from '#renderer/porting/guides/guideSteps.ts'
import { WIZARD_STEPS } from '#renderer/porting/portStages.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type {
  LoaPreview,
  LoaSignature,
  PortCheck,
  PortRecord,
  PortUpdate,
  ProofKind,
  SignatureStroke,
} from '#shared/lines/porting.ts'

import {
  accountFormFrom,
  addressFormFrom,
  type AccountForm,
  type AddressForm,
  type FieldErrors,
  type SourceChoice,
} from './portForms.ts'

/** "guided" adds the carriers' guides; "lineOnly" is the wizard of the line-only build. */
export type FlowLook = 'guided' | 'plain' | 'lineOnly'

/** What is entered, except for the signature. */
export interface Forms {
  phone: string
  name: string
  account: AccountForm
  /** A second secret that some carriers ask for. */
  passcode: string
  address: AddressForm
  username: string
  /** User ids of those who will answer, besides the person at the screen and the owner. */
  people: string[]
  owner: string | null
  /** Null leaves the line on the practice's default 911 address. */
  addressId: string | null
  /** For the transfer team. */
  note: string
  /** Corrected values, typed beside the carrier's complaints. */
  fixes: Partial<Record<FixField, string>>
}

export interface Letter {
  /** Counts the letters asked for, so that an answer about an earlier one is recognised. */
  asked: number
  preview: LoaPreview | null
  typedName: string
  style: LoaSignature['style']
  strokes: SignatureStroke[]
  consent: boolean
  /** A signed letter is to be signed once more. */
  again: boolean
}

export interface Flow {
  look: FlowLook
  kind: 'voice' | 'fax'
  port: PortRecord | null
  step: GuideStepKey
  /** "pick" and "guide" belong to the step "where". */
  view: 'form' | 'pick' | 'guide' | 'fix' | 'sent'
  sent: 'submitted' | 'corrections' | null
  /** The change that is being stored. */
  busy: Call | null
  /** The note that failed to follow the request. */
  unsentNote: string | null
  /** Nobody knows whether the request went out. */
  unsure: boolean
  /** Whether to send corrections that leave something as the carrier refused it. */
  unchanged: 'asked' | 'accepted' | null
  error: string | null
  errors: FieldErrors
  /** How often a press was refused, for the screen to show why. */
  refusals: number
  check: PortCheck | null
  forms: Forms
  /** The forms as the step began. */
  opened: Forms
  /** The source that filled in the account form. */
  filledBy: SourceChoice
  picked: SourceChoice
  proof: ProofKind
  letter: Letter
  /** The field whose "How to find this" is open. */
  howTo: string | null
}

/** What happens once an update is stored. "quiet" ones run beside everything else. */
export type AfterUpdate = 'next' | 'guide' | 'send' | 'close' | 'variant' | 'left' | 'quiet'

/** A call of the bridge area `porting`. */
export type Call =
  | { name: 'check'; number: string }
  | { name: 'start'; number: string; title: string; kind: 'voice' | 'fax' }
  | { name: 'get'; portId: string; after: 'show' | 'send'; me?: string | null }
  | { name: 'update'; portId: string; details: PortUpdate; after: AfterUpdate }
  | { name: 'loaPreview'; portId: string; asked: number }
  | { name: 'signLoa'; portId: string; signature: LoaSignature }
  | { name: 'uploadBill'; portId: string; file: File; mime: string; documentType?: ProofKind }
  | { name: 'submit'; portId: string }
  | { name: 'resubmit'; portId: string; note?: string }
  | { name: 'comment'; portId: string; body: string }

/** "changed": the caller's lists are out of date. */
export type Effect = Call | { name: 'changed' } | { name: 'close' }

export interface StepResult {
  flow: Flow
  effects: Effect[]
}

export interface Opening {
  look: FlowLook
  kind?: 'voice' | 'fax'
  /** The request to continue. */
  resume?: PortRecord | null | undefined
  phone?: string | undefined
  name?: string | undefined
  owner?: string | null | undefined
  /** The step at which a lock interrupted it. */
  at?: GuideStepKey | undefined
}

export const stepsOf = ({ look }: Pick<Flow, 'look'>): readonly { key: GuideStepKey; title: string }[] =>
  look === 'guided' ? GUIDE_STEPS : WIZARD_STEPS

export const positionOf = (flow: Pick<Flow, 'look' | 'step'>): number =>
  stepsOf(flow).findIndex(({ key }) => key === flow.step)

export const isFixing = ({ port }: Pick<Flow, 'port'>): boolean => port?.stage === 'needs_corrections'

/** The letter on file is signed and still holds. */
export const letterDone = ({ port }: Pick<Flow, 'port'>): boolean =>
  !!port?.loa?.signed && !port.loa.stale && !port.missing.includes('loa_expired')

export const NO_LETTER: Letter = {
  asked: 0,
  preview: null,
  typedName: '',
  style: 'drawn',
  strokes: [],
  consent: false,
  again: false,
}

/** The flow before a request exists. */
export function newFlow({ look, kind = 'voice', phone, name = '', owner = null }: Opening): Flow {
  const forms: Forms = {
    phone: formatPhone(phone),
    name,
    account: accountFormFrom(null),
    passcode: '',
    address: addressFormFrom(null),
    username: '',
    people: [],
    owner,
    addressId: null,
    note: '',
    fixes: {},
  }
  return {
    look,
    kind,
    port: null,
    step: 'number',
    view: 'form',
    sent: null,
    busy: null,
    unsentNote: null,
    unsure: false,
    unchanged: null,
    error: null,
    errors: {},
    refusals: 0,
    check: null,
    forms,
    opened: forms,
    filledBy: { source: null, variant: null },
    picked: { source: null, variant: null },
    proof: 'bill',
    letter: NO_LETTER,
    howTo: null,
  }
}
