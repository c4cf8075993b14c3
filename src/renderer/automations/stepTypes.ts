import type { ReactNode } from 'react'

import {
  isStepType,
  TEAM_EMAIL_BODY,
  type StepData,
  type StepField,
  type StepType,
} from '#shared/automations/stepTypes.ts'
import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import { textOf, textsIn } from '#shared/values/read.ts'
import { andList } from '#shared/values/words.ts'
import {
  BranchIcon,
  FlagIcon,
  LinkIcon,
  MailIcon,
  MessageIcon,
  PersonPlusIcon,
  ReplyIcon,
  TagIcon,
  TimerIcon,
  WorkflowIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'

import {
  LeadFields,
  ReplyFields,
  StatusFields,
  TagFields,
  TeamEmailFields,
  TextFields,
  UnknownFields,
  WebAddressFields,
  type StepFieldsProps,
} from './editor/StepFields.tsx'

interface NewStepContext {
  userEmail: string | undefined
  practiceName: string | undefined
}

/** What the screens show of a type of step. What it stores stands in the shared table of the same name. */
interface StepView {
  label: string
  /** The second line of its entry in the menu. */
  hint: string
  icon: KivoIcon
  /** What a new one holds. Without it, the menu doesn't offer the type. */
  first?: (context: NewStepContext) => StepData
  /** Only where the service can send texts. */
  needsTexting?: true
  /** The body of its card, and the problems that it shows beside their fields. */
  Fields: (props: StepFieldsProps) => ReactNode
  shows?: readonly StepField[]
  /** After a test: what it would do, what it did, and with what. `email` is the sample client's. */
  tested?: (data: StepData, email: string | null) => [would: string, did: string, what: string]
  /** Why a run skips it. */
  skipped?: string
  /** What "Run a real test?" announces. */
  realTest?: (data: StepData, userEmail: string) => string
}

/** A "Set status" step marks a submission done or spam. */
const statusWord = (status: unknown): string => (status === 'spam' ? 'Spam' : 'Done')

const shortList = (addresses: readonly string[]) =>
  addresses.length > 2 ? `${addresses[0]} and ${addresses.length - 1} others` : andList(addresses)

const hostOf = (url: string): string => (URL.canParse(url) ? new URL(url).host : url)

const NOTHING_CHANGED = 'nothing is changed in your inbox (no real form)'

/** In the order of the menu. */
const STEP_VIEWS: Readonly<Record<StepType, StepView>> = {
  'action.email_notify': {
    label: 'Email your team',
    hint: 'Name, email and phone only',
    icon: MailIcon,
    first: ({ userEmail }) => ({
      to: userEmail ? [userEmail] : [],
      subject: 'New Kivo inquiry received',
      mode: 'no_phi',
      body_template: TEAM_EMAIL_BODY,
      requested_fields: ['name', 'email', 'phone'],
    }),
    Fields: TeamEmailFields,
    shows: ['to'],
    tested: ({ to }) => ['email', 'Emailed', shortList(textsIn(to))],
    realTest: ({ to }) => `Email your team: ${textsIn(to).join(', ')}`,
  },
  'action.email_autoreply': {
    label: 'Email them back',
    hint: 'A thank-you to the person who sent it',
    icon: ReplyIcon,
    first: ({ practiceName }) => ({
      from_name: practiceName ?? '',
      subject: 'Thanks for your inquiry',
      body_template: 'We received your inquiry and will respond soon.',
    }),
    Fields: ReplyFields,
    shows: ['from', 'reply_to', 'subject', 'body'],
    tested: (_data, email) => ['email', 'Emailed', email || 'them'],
    skipped: 'they gave no email',
    realTest: (_data, userEmail) => `Email them back: ${userEmail || 'your email'}`,
  },
  'action.sms': {
    label: 'Send a text',
    hint: 'Texts them from your line',
    icon: MessageIcon,
    first: () => ({ body_template: '' }),
    needsTexting: true,
    Fields: TextFields,
    shows: ['body'],
    skipped: 'they gave no phone number',
  },
  'action.create_prospect': {
    label: 'Save as a lead',
    hint: 'Kept on Kivo’s server, not in Contacts',
    icon: PersonPlusIcon,
    Fields: LeadFields,
    realTest: () => `Save as a lead: ${SAMPLE_CLIENT.name} is saved on Kivo’s server`,
  },
  'action.update_status': {
    label: 'Set status',
    hint: 'Mark it Done or Spam',
    icon: FlagIcon,
    first: () => ({ status: 'closed' }),
    Fields: StatusFields,
    tested: ({ status }) => ['mark it', 'Marked it', statusWord(status)],
    realTest: () => `Set status: ${NOTHING_CHANGED}`,
  },
  'action.tag': {
    label: 'Add a tag',
    hint: 'Label it, like “New client” or “Couples”',
    icon: TagIcon,
    first: () => ({ tag: '' }),
    Fields: TagFields,
    shows: ['tag'],
    tested: ({ tag }) => ['add the tag', 'Added the tag', `“${textOf(tag)}”`],
    realTest: () => `Add a tag: ${NOTHING_CHANGED}`,
  },
  'action.webhook_notify': {
    label: 'Send to a web address',
    hint: 'For another system you use',
    icon: LinkIcon,
    first: () => ({ url: '' }),
    Fields: WebAddressFields,
    shows: ['url'],
    tested: ({ url }) => ['send to', 'Sent to', hostOf(textOf(url))],
    realTest: ({ url }) => `Send to a web address: ${textOf(url)}`,
  },
  'action.delay': { label: 'Wait', hint: 'Not available yet', icon: TimerIcon, Fields: UnknownFields },
  'action.route': { label: 'Check answers', hint: 'Not available yet', icon: BranchIcon, Fields: UnknownFields },
}

const UNKNOWN: StepView = { label: 'Another step', hint: '', icon: WorkflowIcon, Fields: UnknownFields }

export const stepView = (type: string): StepView => (isStepType(type) ? STEP_VIEWS[type] : UNKNOWN)
export const stepLabel = (type: string): string => stepView(type).label

export const addableSteps = (smsSupported: boolean): [type: string, view: StepView][] =>
  Object.entries(STEP_VIEWS).filter(([, { first, needsTexting }]) => first && (smsSupported || !needsTexting))
