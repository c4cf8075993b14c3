/*
 * Turns a snapshot of facts about a practice into the ordered checklist of setup steps, and
 * decides whether that list shows and how its count reads. The facts pass first through a single
 * number state, which picks the number item's words and also feeds the account item's note. For
 * several steps the service's own record, read by id, outranks what the app found out for itself.
 * Finished items lose their buttons at the very end, so the item literals can name an action
 * without asking whether it is still needed. The functions are pure: they load nothing and keep no
 * state.
 */
import type { EmailFact } from '#renderer/email/settings/emailFact.ts'
import { EMAIL_SETTINGS_PATH, TEXTING_PATH } from '#renderer/frame/shell/navigation.ts'
import { recordOf } from '#shared/values/read.ts'

export interface FirstRunFacts {
  lines: number
  /** Number transfers that were sent off and have no line yet. */
  openTransfers: number
  /** Transfers that someone started and never sent. */
  draftTransfers: number
  /**
   * With `enabled` false, `numbers_allowed` blocks nothing. Null leaves the question to the
   * service's number step.
   */
  identity: { enabled: boolean; status: string | null; numbers_allowed: boolean; source: 'practice' | 'self' } | null
  owner: boolean
  /** Null stands for "unknown", here and below. */
  einOk: boolean | null
  /**
   * Only true finishes the hours item. Both false and null leave it open.
   */
  hoursSet: boolean | null
  customGreeting: boolean
  greetingHeard: boolean
  texting: boolean
  /** The carriers have all that they need, and approve or refuse it. */
  withCarriers: boolean
  phoneDevice: boolean
  people: number
  /** Somebody said that there is nobody to invite. */
  worksAlone: boolean
  /**
   * Zero is a known answer and keeps the form item open, while null hands the decision to the
   * service's `website` step.
   */
  forms: number | null
  /** The service's own record of the setup. */
  server: { steps: unknown[] } | null
  /** Null where the practice doesn't use email. */
  email: EmailFact | null
  portalUrl: string
}

export type FirstRunKey = 'account' | 'number' | 'hours' | 'voicemail' | 'texting' | 'phone' | 'team' | 'form' | 'email'

export interface FirstRunItem {
  key: FirstRunKey
  title: string
  sub: string
  done: boolean
  skipped?: boolean
  /** The button's label. */
  action?: string
  /** A second button, which settles the item without it. */
  skip?: string
  /** Shown in place of a button while the item waits on someone else. */
  status?: string
  /**
   * Some items have an action with neither `path` nor `href`: the voicemail greeting, the phone,
   * and the number in state `pick`. Whoever renders the list has to handle those by their key.
   */
  path?: string
  href?: string
}

export const PATHS = {
  lines: '/lines',
  hours: '/settings?tab=practice-details&focus=hours',
  texting: TEXTING_PATH,
  team: '/settings?tab=team',
  forms: '/forms/my-forms',
  email: EMAIL_SETTINGS_PATH,
  devices: '/settings?tab=sign-in',
}

/**
 * A status outside this list, or none at all, gives `id_needed` rather than `id_review`.
 */
const ID_IN_REVIEW = ['in_review', 'manual_review', 'pending_review', 'processing']
const BROWSER_STEPS = ['account', 'baa', 'mfa']

/**
 * Null means that the service has no such step, which callers must keep apart from a step that
 * isn't done. A skipped step also counts as done, so `{ skipped: true, done: false }` comes back
 * with `done: true`.
 */
function serverStep({ server }: FirstRunFacts, id: string) {
  const step = server?.steps.map(recordOf).find((one) => one.id === id)
  if (!step) return null
  const skipped = step.skipped === true
  return { done: skipped || step.done === true, skipped, blockedReason: step.blocked_reason }
}

export type NumberState = 'done' | 'draft' | 'id_review' | 'id_needed' | 'ein_needed' | 'pick'

/**
 * The order of the checks is the rule: the first that applies wins. A practice with one sent
 * transfer and one draft is `done`, because the draft is looked at only when there is no line and
 * no sent transfer.
 */
function numberState(facts: FirstRunFacts): NumberState {
  const { identity, owner } = facts
  const step = serverStep(facts, 'number')
  if (facts.lines > 0 || facts.openTransfers > 0 || step?.done) return 'done'
  if (facts.draftTransfers > 0) return 'draft'
  // A check that is the person's own says nothing about the owner's.
  const idMissing = identity?.enabled && !identity.numbers_allowed && (identity.source === 'practice' || owner)
  // The service can report the block even where the identity facts are null. The status then
  // matches nothing in the list, and the result is `id_needed`.
  if (idMissing || step?.blockedReason === 'identity_not_verified')
    return ID_IN_REVIEW.includes(identity?.status ?? '') ? 'id_review' : 'id_needed'
  // Only a tax ID known to be absent holds the person up. With null, a failed read, they may still
  // pick a number.
  return facts.einOk === false ? 'ein_needed' : 'pick'
}

const EMAIL_PAUSED = {
  title: 'Your practice’s email is paused',
  sub: 'Clients get nothing by email until Kivo’s team has cleared it.',
  done: false,
  action: 'Contact support',
  path: '/help',
}

const PICK_SUB = 'Get a new local number, or keep the one your clients know.'
const WAITING = 'Waiting on ID check'

/**
 * Each entry is spread over the number item's defaults, so it names only what differs: `pick`
 * keeps the default `sub`, and `done` overrides `done: false`. The two ID states carry a `status`
 * and no `action`, since the person has nothing to press meanwhile.
 */
const NUMBER_ITEM: Record<NumberState, Partial<FirstRunItem>> = {
  pick: { action: 'Pick a number' },
  draft: {
    sub: 'The request to move it hasn’t been sent yet.',
    action: 'Finish moving your number',
    path: PATHS.lines,
  },
  id_review: { sub: 'We’re checking your ID by hand. You can pick a number once it’s approved.', status: WAITING },
  id_needed: { sub: 'You can pick a number once the practice owner’s ID check is approved.', status: WAITING },
  ein_needed: {
    sub: 'Add your practice’s tax ID (EIN) first. The carriers ask for it.',
    action: 'Add tax ID',
    path: '/settings?tab=practice-details',
  },
  done: { done: true },
}

function accountItem(facts: FirstRunFacts, number: NumberState): FirstRunItem {
  // A step without a record gives undefined, which isn't false, so it counts as finished. Only a
  // step that the service reports as open sends the person back to the browser. With `server` null
  // the item is therefore done.
  const done = BROWSER_STEPS.every((id) => serverStep(facts, id)?.done !== false)
  const idNote = number === 'id_review' ? ' Your ID check is with our team.' : ''
  return {
    key: 'account',
    title: 'Account, BAA and two-step sign-in',
    sub: done ? `Finished when you signed up.${idNote}` : 'Finish these steps in your browser.',
    done,
    action: 'Finish in your browser',
    href: facts.portalUrl,
  }
}

export function firstRunItems(facts: FirstRunFacts): FirstRunItem[] {
  const number = numberState(facts)
  // The local fact counts only where the service has no record of the step. With three people on
  // the team but a `team` step reported as not done, the item stays open.
  function progress(stepId: string, localFact: boolean) {
    const { done = localFact, skipped = false } = serverStep(facts, stepId) ?? {}
    return { done, skipped }
  }
  // Needed for the form item below. A skip recorded here settles that item even with no forms, but
  // once the number of forms is known, a plain `done` here doesn't: zero forms leave it open.
  const website = progress('website', false)

  const items: (FirstRunItem | null)[] = [
    accountItem(facts, number),
    {
      key: 'number',
      title: 'Pick your practice number',
      sub: number === 'done' && facts.lines === 0 ? 'Your number is on its way to Kivo.' : PICK_SUB,
      done: false,
      ...NUMBER_ITEM[number],
    },
    {
      key: 'hours',
      title: 'Set your open hours',
      sub: 'Your lines, automatic texts and website chat follow them.',
      done: facts.hoursSet === true,
      action: 'Set hours',
      path: PATHS.hours,
    },
    {
      key: 'voicemail',
      title: 'Check your voicemail greeting',
      sub: 'Callers hear the standard greeting until you change it.',
      done: facts.customGreeting || facts.greetingHeard,
      action: 'Listen',
    },
    {
      key: 'texting',
      title: 'Turn on texting',
      sub: 'The carriers approve your practice before texts can go out.',
      ...progress('texting', facts.texting),
      ...(facts.withCarriers ? { status: 'With the carriers' } : { action: 'Start', path: PATHS.texting }),
    },
    {
      key: 'phone',
      title: 'Get Kivo on your phone',
      sub: 'So calls can ring you away from your desk.',
      ...progress('phone_app', facts.phoneDevice),
      action: 'Show me how',
    },
    {
      key: 'team',
      title: 'Invite your team',
      sub: 'Add the people who work with you.',
      ...(facts.worksAlone ? { done: true, skipped: true } : progress('team', facts.people > 1)),
      action: 'Invite',
      skip: 'I work alone',
      path: PATHS.team,
    },
    {
      key: 'form',
      title: 'Make your first form',
      sub: 'Start from a template like Contact us or an intake packet.',
      ...(website.skipped || facts.forms === null ? website : { done: facts.forms > 0 }),
      action: 'Make a form',
      path: PATHS.forms,
    },
    facts.email && {
      key: 'email',
      title: 'Set up email',
      sub: 'Reminders and answers to new clients then come from your practice’s own name.',
      done: facts.email.setUp,
      action: 'Set up email',
      path: PATHS.email,
      ...(facts.email.isPaused && EMAIL_PAUSED),
    },
  ]
  // The email entry is null for a practice without email, so the list has eight items instead of
  // nine. A paused email has had its `done` set back to false by the last spread, and so keeps its
  // support button even if it was set up.
  return items.filter((item) => item !== null).map((item) => (item.done ? withoutAction(item) : item))
}

/**
 * Builds a new object from the named fields, so a field added to `FirstRunItem` is missing from
 * finished items until it is named here too. `skipped` becomes a plain boolean on the way.
 */
const withoutAction = ({ key, title, sub, done, skipped = false }: FirstRunItem) => ({ key, title, sub, done, skipped })

/**
 * `items` is null while the facts aren't there. The list then stays hidden, as it does when it is
 * empty.
 */
interface FirstRunAudience {
  admin: boolean
  hidden: boolean
  items: readonly FirstRunItem[] | null
}

/** The list goes away by itself once everything is done. */
export const showFirstRun = ({ admin, hidden, items }: FirstRunAudience): boolean =>
  admin && !hidden && !!items?.some(({ done }) => !done)

/**
 * Skipped items count as done. Three finished and one skipped out of nine read “4 of 9 done”.
 */
export const firstRunCountText = (items: readonly FirstRunItem[]): string =>
  `${items.filter(({ done }) => done).length} of ${items.length} done`
