/*
 * Holds the words and rules of the client journey: what is wrong with a draft, who can be chosen
 * to get the inquiries, and the card's summary. All of it is computed from the arguments, with
 * null pages meaning unknown, which is never reported as gone.
 */
import type { BookingPage } from '#renderer/automations/bookingPages.ts'
import {
  MAX_REPLY_BODY,
  MAX_REPLY_SUBJECT,
  type JourneyDraft,
  type JourneySettings,
} from '#shared/automations/clientJourney.ts'
import { placeholdersIn } from '#shared/practice/placeholders.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { CalendarCheckIcon, MessageIcon, PacketIcon } from '#ui/icons/icons.ts'

export interface JourneyProblems {
  booking_form_id?: string
  reply_subject?: string
  reply_body?: string
}

/**
 * A journey that is off may be saved without a page. With ids `['a']`, a stored `b` is gone even
 * while off; with null ids it passes.
 */
function bookingProblem({ enabled, booking_form_id: id }: JourneyDraft, bookingIds: readonly string[] | null) {
  if (enabled && !id) return 'Pick the booking page to send.'
  return id && bookingIds && !bookingIds.includes(id) ? 'This booking page is gone. Pick another.' : null
}

function subjectProblem(subject: string): string | null {
  if (subject.trim() === '') return 'Add a subject.'
  if (subject.length > MAX_REPLY_SUBJECT) return `Keep it under ${MAX_REPLY_SUBJECT} characters.`
  // "Hi {first_name} at {practice}" leaves `{first_name}`, which gets its own message because it
  // does work in the body. Other leftovers are named one at a time, the first one first.
  const others = placeholdersIn(subject).filter((name) => name !== '{practice}')
  if (others.includes('{first_name}')) return 'Names can’t go in the subject. Use {first_name} in the message instead.'
  return others[0] ? `Only {practice} is filled in here. Remove ${others[0]}.` : null
}

function messageProblem(message: string): string | null {
  if (message.trim() === '') return 'Add a message.'
  if (message.length > MAX_REPLY_BODY) return `Keep it under ${MAX_REPLY_BODY} characters.`
  const other = placeholdersIn(message).find((name) => name !== '{first_name}' && name !== '{practice}')
  return other ? `Only {first_name} and {practice} are filled in. Remove ${other}.` : null
}

/** `bookingIds` is null while nobody knows them. */
export function journeyProblems(draft: JourneyDraft, bookingIds: readonly string[] | null): JourneyProblems {
  const problems = {
    booking_form_id: bookingProblem(draft, bookingIds),
    reply_subject: subjectProblem(draft.reply_subject),
    reply_body: messageProblem(draft.reply_body),
  }
  // Fields without a problem are dropped, so callers can count the keys: no keys means the draft
  // can be saved.
  return Object.fromEntries(Object.entries(problems).filter(([, problem]) => problem))
}

/** Stands for no assignee. It can't be anyone's id. */
const OWNER = ''

export function assigneeChoices(assignee: string | null, team: readonly TeamMember[]) {
  const owner = team.find(({ role }) => role === 'owner')
  const others = team.filter(({ role }) => role !== 'owner')
  // The owner's own id and null both become `OWNER`, so the owner doesn't show up as two choices.
  const value = assignee && assignee !== owner?.user_id ? assignee : OWNER
  const options = [
    { value: OWNER, label: owner ? `The owner (${owner.name || owner.email || 'Owner'})` : 'The owner' },
    ...others.map(({ user_id, name, email }) => ({ value: user_id, label: name || email || 'Team member' })),
  ]
  const isKnown = options.some((option) => option.value === value)
  // With an empty team nobody can be said to have left, as it may just have failed to load.
  const hasLeft = !isKnown && team.length > 0
  // Keeps the stored person among the options, so the field has a label for its value.
  if (!isKnown) options.push({ value, label: hasLeft ? 'Someone no longer on the team' : 'A team member' })
  return { value, options, hasLeft }
}

/**
 * Turns a choice back into what is stored: `OWNER` becomes null, any other value is the member's
 * id.
 */
export const assigneeOf = (choice: string): string | null => (choice === OWNER ? null : choice)

/** `pages` is null while nobody knows them. */
export function journeySummary({ booking_form_id: id }: JourneySettings, pages: readonly BookingPage[] | null): string {
  if (!id) return 'Pick a booking page, and every new client inquiry gets an answer.'
  const page = pages?.find((one) => one.id === id)
  if (pages && !page) return 'Its booking page is gone. Pick another.'
  return `Answers every new client inquiry with ${page ? `“${page.name}”` : 'your booking page'}.`
}

export const LATER_STAGES = [
  {
    icon: MessageIcon,
    title: 'A text that follows up',
    text: 'When someone hasn’t booked the next day, a text from your practice number.',
  },
  {
    icon: PacketIcon,
    title: 'Forms before the first visit',
    text: 'The New client packet goes out once they book, with reminders until it’s done.',
  },
  {
    icon: CalendarCheckIcon,
    title: 'After the first visit',
    text: 'A note that thanks them and offers the next time.',
  },
]
