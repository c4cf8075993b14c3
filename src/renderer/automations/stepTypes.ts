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

export interface StepType {
  label: string
  /** The second line of its entry in the menu. */
  hint: string
  /** "sms": only where the service can send texts. */
  offered: boolean | 'sms'
  icon: KivoIcon
}

const STEP_META = new Map<string, StepType>([
  [
    'action.email_notify',
    { label: 'Email your team', hint: 'Name, email and phone only', offered: true, icon: MailIcon },
  ],
  [
    'action.email_autoreply',
    { label: 'Email them back', hint: 'A thank-you to the person who sent it', offered: true, icon: ReplyIcon },
  ],
  ['action.sms', { label: 'Send a text', hint: 'Texts them from your line', offered: 'sms', icon: MessageIcon }],
  [
    'action.create_prospect',
    {
      label: 'Save as a lead',
      hint: 'Kept on Kivo’s server, not in Contacts',
      offered: false,
      icon: PersonPlusIcon,
    },
  ],
  ['action.update_status', { label: 'Set status', hint: 'Mark it Done or Spam', offered: true, icon: FlagIcon }],
  [
    'action.tag',
    { label: 'Add a tag', hint: 'Label it, like “New client” or “Couples”', offered: true, icon: TagIcon },
  ],
  [
    'action.webhook_notify',
    { label: 'Send to a web address', hint: 'For another system you use', offered: true, icon: LinkIcon },
  ],
  ['action.delay', { label: 'Wait', hint: 'Not available yet', offered: false, icon: TimerIcon }],
  ['action.route', { label: 'Check answers', hint: 'Not available yet', offered: false, icon: BranchIcon }],
])

const UNKNOWN: StepType = { label: 'Another step', hint: '', offered: false, icon: WorkflowIcon }

export const stepType = (type: string): StepType => STEP_META.get(type) ?? UNKNOWN
export const stepLabel = (type: string): string => stepType(type).label

/** What the menu offers, in its order. */
export const addableSteps = (smsSupported: boolean): [type: string, meta: StepType][] =>
  [...STEP_META].filter(([, { offered }]) => offered === true || (offered === 'sms' && smsSupported))

/** A "Set status" step marks a submission done or spam. */
export const statusWord = (status: unknown): string => (status === 'spam' ? 'Spam' : 'Done')

const FORMER_STATUSES = new Map([
  ['new', 'New'],
  ['open', 'Open'],
  ['contacted', 'Contacted'],
])
export const formerStatusWord = (status: string): string => FORMER_STATUSES.get(status) ?? status
