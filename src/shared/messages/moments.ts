/*
 * Holds the wording and suitable audiences for each subject of a group text, and answers questions
 * about a subject. MOMENTS is the table that momentInfo searches, with OTHER as both its last
 * entry and the fallback. Two separate rules sort the same subjects into those about booked visits
 * and those that show the no-promotions note, so a new subject has to be considered in the table
 * and in both rules.
 */
import type { AudienceKind, GroupMoment } from '#shared/messages/bulkTexts.ts'

/** What a group text is about. */
export interface MomentInfo {
  moment: GroupMoment
  label: string
  hint: string
  /** The audiences that suit it; the composer opens on the first. */
  audiences: [AudienceKind, ...AudienceKind[]]
  /** Straight apostrophes: a curly one would switch the SMS to UCS-2 and double its segments. */
  template: string
}

/**
 * Declared apart from the table so that momentInfo can return it without a search that might find
 * nothing.
 */
const OTHER: MomentInfo = {
  moment: 'other',
  label: 'Something else',
  hint: 'Pick who gets it',
  audiences: ['numbers'],
  template: 'Hello, ',
}

export const MOMENTS: MomentInfo[] = [
  {
    moment: 'clinician_out',
    label: 'Clinician out',
    hint: 'Their clients on a day',
    audiences: ['clinician_day', 'appointment_ids'],
    template:
      "Hi {first_name}, your clinician is out sick on {date}, so we can't see you at {time}. We're sorry for the change. Pick a new time here: {booking_link}",
  },
  {
    moment: 'office_closed',
    label: 'Office closed',
    hint: 'Everyone booked on a day',
    audiences: ['appointments'],
    template:
      "Hi {first_name}, {practice} is closed on {date}, so we can't see you at {time}. We're sorry for the change. Pick a new time here: {booking_link}",
  },
  {
    moment: 'running_late',
    label: 'Running late',
    hint: 'A few people booked today',
    audiences: ['appointment_ids'],
    template:
      "Hi {first_name}, we're running about 15 minutes behind for your {time} appointment. Thank you for your patience. {practice}",
  },
  {
    moment: 'session_update',
    label: 'Session update',
    hint: 'A new video link, room or group change',
    audiences: ['appointment_ids', 'group_visit'],
    template: 'Hi {first_name}, a change for your session on {date} at {time}: [what changed]. {practice}',
  },
  {
    moment: 'practice_update',
    label: 'Hours or policy change',
    hint: 'Active clients or a list',
    audiences: ['active_clients', 'list'],
    template: "Hi {first_name}, a note from {practice}: [what's changing]. Reply here with any questions.",
  },
  {
    moment: 'openings',
    label: 'Openings',
    hint: 'Tell people waiting, or a list',
    audiences: ['waitlist', 'list'],
    template: "New openings this week at {practice}. Reply here and we'll find you a time.",
  },
  OTHER,
]

/**
 * Null, undefined and a moment without an entry all give OTHER, so callers need no check of their
 * own. The result is the shared table object, not a copy: changing it would change it for every
 * later caller.
 */
export function momentInfo(moment: GroupMoment | null | undefined): MomentInfo {
  return MOMENTS.find((info) => info.moment === moment) ?? OTHER
}

/**
 * The element type admits undefined so that `includes` accepts an optional moment without a cast;
 * undefined isn't in the list and gives false.
 */
export const ABOUT_VISITS: readonly (GroupMoment | undefined)[] = [
  'clinician_out',
  'office_closed',
  'running_late',
  'session_update',
]

/** Tells a single client that the practice cancels their visit. */
export const cancelledText = (practice: string, hour: string): string =>
  `${practice}: your visit on ${hour} is cancelled.`

/**
 * True for exactly those entries of MOMENTS that ABOUT_VISITS leaves out: 'openings' gives true,
 * 'running_late' false. Nothing ties the two together, so a moment added to neither gives false in
 * both.
 */
export function showsNoPromotionsNote(moment: GroupMoment): boolean {
  return moment === 'other' || moment === 'practice_update' || moment === 'openings'
}
