import { kivoConfig } from '#renderer/data/kivoConfig.ts'
import { needsOfEach, type Leaver, type Need, type NeedSource, type Successor } from '#renderer/data/neededBy.ts'
import { isOpenOn, schedulingConfigFrom, timezoneName } from '#shared/booking.ts'
import { bookingSettingsIn } from '#shared/bookingStep.ts'
import { dayNames } from '#shared/day.ts'
import type { FormRow } from '#shared/forms.ts'
import { practiceToday } from '#shared/lineRouting.ts'
import { mapNewest } from '#shared/newest.ts'
import { daysClosedFrom } from '#shared/practiceHours.ts'
import { recordOf, textOf } from '#shared/read.ts'
import { sameEmail } from '#shared/sameEmail.ts'
import { andList, firstName } from '#shared/words.ts'

import { newestForm } from './newestForm.ts'

/** Recipients are known by the key of their inbox, which isn't always the person's id. */
const isLeaver = (leaver: Leaver, { id, email }: { id: string; email: string | null }) =>
  id === leaver.id || sameEmail(email, leaver.email)

const goesOnlyTo = (leaver: Leaver, { recipient_mode, recipients }: FormRow) =>
  recipient_mode === 'selected' &&
  recipients.some((one) => isLeaver(leaver, one)) &&
  recipients.every((one) => isLeaver(leaver, one) || !one.active)

const isAlerted = (leaver: Leaver, { notify_emails }: FormRow) =>
  notify_emails.some((address) => sameEmail(address, leaver.email))

async function recipientOf({ user_id, name, email: theirs }: Successor) {
  const people = await window.kivo.forms.people()
  const heir = people.find(({ id, email }) => id === user_id || sameEmail(email, theirs))
  if (!heir) throw new Error(`${name} can’t get forms yet. Choose someone else.`)
  return heir
}

async function handOver(formId: string, leaver: Leaver, successor: Successor): Promise<void> {
  const { forms } = window.kivo
  const newest = await newestForm(formId)
  const theirs = successor.email
  if (goesOnlyTo(leaver, newest)) {
    const heir = await recipientOf(successor)
    const chosen = mapNewest(newest, ({ recipients }) => [
      ...recipients.filter((one) => !isLeaver(leaver, one) && one.id !== heir.id).map(({ id }) => id),
      heir.id,
    ])
    await forms.setRecipients(formId, 'selected', chosen)
  }
  if (!isAlerted(leaver, newest)) return
  const emails = mapNewest(newest, ({ notify_emails }) => {
    const others = notify_emails.filter((address) => !sameEmail(address, leaver.email))
    return theirs && !others.some((address) => sameEmail(address, theirs)) ? [...others, theirs] : others
  })
  await forms.setNotifyEmails(formId, emails)
}

const pathOf = (formId: string) => `/forms/my-forms/${encodeURIComponent(formId)}`

/** Of the published forms with a booking step, those about whose settings there is something to say. */
async function bookingForms(
  sentence: (settings: Record<string, unknown>, name: string) => string | null,
): Promise<Need[]> {
  const links = (await window.kivo.lines.listSendableLinks()).map(recordOf)
  const pages = links.filter(({ kind, has_scheduling }) => kind === 'form' && has_scheduling === true)
  return needsOfEach(pages, async ({ id, name }) => {
    const formId = textOf(id)
    const settings = bookingSettingsIn((await window.kivo.forms.getConfig(formId))?.form_spec)
    const text = settings && sentence(settings, `“${textOf(name)}”`)
    return text ? { text, path: pathOf(formId) } : null
  })
}

export const formNeeds: NeedSource = async (thing) => {
  if (!kivoConfig.practiceScope) return []
  if (thing.kind === 'line')
    return bookingForms(({ calendar_line_id: lineId }, name) =>
      lineId === thing.id ? `Clients book on its calendar with the form ${name}.` : null,
    )
  if (thing.kind === 'timeZone')
    return bookingForms(({ calendar_line_id: lineId, timezone }, name) =>
      !lineId && timezone !== thing.id
        ? `The booking hours of ${name} are on ${timezoneName(textOf(timezone))}.`
        : null,
    )
  if (thing.kind === 'practiceHours' || thing.kind === 'closing') {
    const closed =
      thing.kind === 'closing' ? thing.days : daysClosedFrom(thing.hours, practiceToday(thing.hours, Date.now()))
    return bookingForms((settings, name) => {
      const open = settings.calendar_line_id
        ? []
        : closed.filter((day) => isOpenOn(schedulingConfigFrom(settings), day))
      return open.length > 0
        ? `Clients can still book with the form ${name} on ${dayNames(open)}: it has hours of its own.`
        : null
    })
  }
  if (thing.kind !== 'colleague') return []
  const first = firstName(thing.name) ?? thing.name
  const { forms } = await window.kivo.forms.list()
  const only = forms.filter((form) => goesOnlyTo(thing, form))
  const alerted = forms.filter((form) => isAlerted(thing, form) && !only.includes(form))
  const needOf = (form: FormRow, text: string): Need => ({
    text,
    path: pathOf(form.form_id),
    handOver: (successor) => handOver(form.form_id, thing, successor),
  })
  const lost: Need = {
    text: `Only ${first} can open what clients have sent with ${andList(only.map(({ name }) => `“${name}”`))}. To keep it, ${first} exports it on their own computer before you remove them: Forms › Inbox, then “Export encrypted ZIP”.`,
  }
  return [
    ...only.map((form) => ({ ...needOf(form, `“${form.name}” goes only to ${first}.`), canTake: recipientOf })),
    ...(only.length > 0 ? [lost] : []),
    ...alerted.map((form) => needOf(form, `${first} gets an email when a client sends “${form.name}”.`)),
  ]
}
