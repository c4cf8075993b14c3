/*
 * Tells what happens to the practice's forms when a colleague leaves, a line is removed, or days
 * are closed or taken off. Every kind reads the current forms through the bridge or the booking
 * helpers and returns a list of needs, which is empty when nothing is affected. Some needs carry
 * an action: handOver gives a form to a successor, and fix adds time off to a form with hours of
 * its own.
 */
import type { Leaver, Need, NeedsByKind, Removable, Successor } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { hasOwnHours, readBookingForms, type BookingForm } from '#renderer/lines/hours/bookingForms.ts'
import { besideCalendar } from '#renderer/lines/hours/calendarsOf.ts'
import { addTimeOff } from '#renderer/lines/hours/closeDays.ts'
import { isAwayForDays } from '#renderer/lines/hours/unreadDuringTimeOff.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { isOpenOn, schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { linkedCalendarId } from '#shared/schedule/bookingStep.ts'
import { dayNames } from '#shared/time/day.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { andList, firstName } from '#shared/values/words.ts'

import { newestForm } from './newestForm.ts'

/** Recipients are known by the key of their inbox, which isn't always the person's id. */
const isLeaver = (leaver: Leaver, { id, email }: { id: string; email: string | null }) =>
  id === leaver.id || sameEmail(email, leaver.email)

/**
 * True when the leaver is on the list and everyone else on it is inactive. With Kim and an
 * inactive Sam it holds; once Sam is active, or the mode isn't “selected”, it doesn't.
 */
const goesOnlyTo = (leaver: Leaver, { recipient_mode, recipients }: FormRow) =>
  recipient_mode === 'selected' &&
  recipients.some((one) => isLeaver(leaver, one)) &&
  recipients.every((one) => isLeaver(leaver, one) || !one.active)

const isAlerted = (leaver: Leaver, { notify_emails }: FormRow) =>
  notify_emails.some((address) => sameEmail(address, leaver.email))

/**
 * Finds the successor's entry among those who can get forms, by id or else by email, and throws a
 * message for the user if there is none. It serves both as canTake and inside handOver, so both
 * apply the same test.
 */
async function recipientOf({ user_id, name, email: theirs }: Successor) {
  const people = await window.kivo.forms.people()
  const heir = people.find(({ id, email }) => id === user_id || sameEmail(email, theirs))
  if (!heir) throw new Error(`${name} can’t get forms yet. Choose someone else.`)
  return heir
}

async function handOver(formId: string, leaver: Leaver, successor: Successor): Promise<void> {
  const { forms } = window.kivo
  // The form is asked for again here, since the row that the need was made from may be old by the
  // time someone picks a successor.
  const newest = await newestForm(formId)
  const theirs = successor.email
  if (goesOnlyTo(leaver, newest)) {
    // This throws before anything is written, so a successor who can't get forms leaves both
    // recipients and alert emails as they were.
    const heir = await recipientOf(successor)
    // Drops the leaver and any entry the heir already has, then adds the heir once. Kim and an
    // inactive Sam, handed to Sam, become just Sam; other inactive recipients stay on the list.
    const chosen = mapNewest(newest, ({ recipients }) => [
      ...recipients.filter((one) => !isLeaver(leaver, one) && one.id !== heir.id).map(({ id }) => id),
      heir.id,
    ])
    await forms.setRecipients(formId, 'selected', chosen)
  }
  if (!isAlerted(leaver, newest)) return
  // Swaps the leaver's address for the successor's. If the successor has no email or is already
  // listed, the leaver's address is only taken out.
  const emails = mapNewest(newest, ({ notify_emails }) => {
    const others = notify_emails.filter((address) => !sameEmail(address, leaver.email))
    return theirs && !others.some((address) => sameEmail(address, theirs)) ? [...others, theirs] : others
  })
  await forms.setNotifyEmails(formId, emails)
}

/** The line-only build has no page for forms. */
const linkTo = (formId: string) =>
  kivoConfig.practiceScope ? { path: `/forms/my-forms/${encodeURIComponent(formId)}` } : {}

/** The forms that nobody else reads while this person is away. */
async function readByNobodyElse(userId: string, first: string): Promise<Need[]> {
  const users = await window.kivo.users.list()
  const away = users.find(({ user_id }) => user_id === userId)
  // In a practice of one there is no colleague who could read the forms instead, so nothing is
  // said.
  if (!away || users.length < 2) return []
  // Shaped as a Leaver only so that goesOnlyTo can be used; the person is away and not leaving.
  const leaver: Leaver = { kind: 'colleague', id: userId, name: first, email: away.email }
  const { forms } = await window.kivo.forms.list()
  const only = forms.filter((form) => form.is_enabled && goesOnlyTo(leaver, form)).map(({ name }) => `“${name}”`)
  const text = `Only ${first} gets what clients send with ${andList(only)}.`
  return only.length > 0 ? [{ text, ...(kivoConfig.practiceScope && { path: '/forms/my-forms' }) }] : []
}

/** Time off on a clinician's calendar closes no form that has hours of its own. */
async function openWhenAway({ lineId, days }: Removable<'timeOff'>): Promise<Need[]> {
  const beside = await besideCalendar(lineId)
  // Without a clinician beside this calendar, the check of who else reads the forms is skipped
  // too.
  if (!beside) return []
  const first = firstName(beside.clinician.name) ?? beside.clinician.name
  const needOf = (form: BookingForm, isShared: boolean): Need[] => {
    // Only the days on which the form's own schedule is still open count. If three days are taken
    // off and the form is open on one of them, the text names that day and the fix closes that day
    // alone. Shared forms get no fix, because it would change the hours of the others as well.
    const open = days.filter((day) => isOpenOn(schedulingConfigFrom(form.settings), day))
    if (open.length === 0) return []
    return [
      {
        text: `Clients can still book ${first} with the form “${form.name}” on ${dayNames(open)}: it has hours of its own${isShared ? ', which others share' : ''}.`,
        ...linkTo(form.form_id),
        ...(!isShared && { fix: { label: 'Add time off', run: () => addTimeOff(form, open) } }),
      },
    ]
  }
  return [
    ...beside.own.flatMap((form) => needOf(form, false)),
    ...beside.shared.flatMap((form) => needOf(form, true)),
    ...(isAwayForDays(days) ? await readByNobodyElse(beside.clinician.id, first) : []),
  ]
}

async function colleagueNeeds(thing: Leaver): Promise<Need[]> {
  const first = firstName(thing.name) ?? thing.name
  const [{ forms }, people] = await Promise.all([window.kivo.forms.list(), window.kivo.forms.people()])
  const only = forms.filter((form) => goesOnlyTo(thing, form))
  // Forms that go only to the leaver are left out, because handing those over moves the alert
  // email too. Each form thus has a single need to hand over.
  const alerted = forms.filter((form) => isAlerted(thing, form) && !only.includes(form))
  const needOf = (form: FormRow, text: string): Need => ({
    text,
    ...linkTo(form.form_id),
    handOver: (successor) => handOver(form.form_id, thing, successor),
  })
  // Each submission is sealed to those who got the form at that time, so whoever joined later can't open it.
  const sealed = [
    only.length > 0 &&
      `Only ${first} can open what clients have sent with ${andList(only.map(({ name }) => `“${name}”`))}.`,
    people.some((one) => isLeaver(thing, one)) &&
      `If ${first} was once the only one to get a form, nobody else can open what came in then.`,
  ].filter((text) => text !== false)
  // This need has no handOver: a new recipient doesn't open what was sealed earlier, so exporting
  // is the way to keep it. It is added below only if there is a sentence to show.
  const lost: Need = {
    text: `${sealed.join(' ')} To keep it, ${first} exports it on their own computer before you remove them: Forms › Inbox, then “Export encrypted ZIP”.`,
  }
  return [
    ...only.map((form) => ({ ...needOf(form, `“${form.name}” goes only to ${first}.`), canTake: recipientOf })),
    ...(sealed.length > 0 ? [lost] : []),
    ...alerted.map((form) => needOf(form, `${first} gets an email when a client sends “${form.name}”.`)),
  ]
}

export const formNeeds: NeedsByKind = {
  colleague: colleagueNeeds,
  async line({ id }) {
    // The forms whose settings link to this very calendar, whatever hours they have.
    const linked = (await readBookingForms()).filter(({ settings }) => linkedCalendarId(settings) === id)
    return linked.map(({ form_id, name }) => ({
      text: `Clients book on its calendar with the form “${name}”.`,
      ...linkTo(form_id),
    }))
  },
  async closedDays({ days }) {
    // Forms without hours of their own are left out; for the rest, the days still open decide both
    // the text and what the fix closes.
    return (await readBookingForms()).filter(hasOwnHours).flatMap((form): Need[] => {
      const open = days.filter((day) => isOpenOn(schedulingConfigFrom(form.settings), day))
      if (open.length === 0) return []
      return [
        {
          text: `Clients can still book with the form “${form.name}” on ${dayNames(open)}: it has hours of its own.`,
          ...linkTo(form.form_id),
          fix: { label: 'Add time off', run: () => addTimeOff(form, open) },
        },
      ]
    })
  },
  timeOff: openWhenAway,
}
