/*
 * Fills one practice with a short fax history and offers actions that make new faxes arrive, fail
 * or finish. The local helper turns sheets into a PDF and hands it to the carrier, and the seed
 * builds its faxes on that helper. The seed runs in a fixed order: offices first, then the
 * referral, then the contact made from it, whose id the later faxes reuse. The actions share the
 * same carrier records, so a fax left sending by one step can be finished by another.
 */
import { isSending } from '#shared/practice/fax.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { addFax, finishFax, type NewFax } from '#standin/fax/carrier.ts'
import { pdfOf, type Sheet } from '#standin/fax/faxPdfs.ts'
import { addFaxNumber, addOffice, faxOf } from '#standin/fax/faxRecords.ts'
import type { World } from '#standin/world.ts'

import { contactOf } from './contactsDemo.ts'
import type { Demo, DemoField, DemoService } from './demo.ts'
import { DAY, DEMO, minutesAgo, worldAgo } from './demoPractice.ts'

const { practiceId } = DEMO

/**
 * The doctor has to stay first: the seed takes the first row made from these entries as the
 * referring office. The names, numbers and kinds here also feed the sender choices below.
 */
export const OFFICES = {
  doctor: {
    name: 'Cedar Hills Family Medicine',
    fax_number: '+15035550111',
    kind: 'provider',
    phone: '+15035550116',
    note: 'Ask for Joanne in referrals.',
  },
  insurer: { name: 'Cascade Health Plan', fax_number: '+18005550112', kind: 'insurer' },
  lab: { name: 'Riverbend Laboratory', fax_number: '+19715550113', kind: 'lab' },
  school: { name: 'Fernwood Middle School', fax_number: '+15035550114', kind: 'school' },
} as const

/**
 * Kept apart from OFFICES so that the seed adds no office for this number, while the sender
 * choices still offer it.
 */
const UNKNOWN_OFFICE = '+15415550115'

/**
 * An empty line sets off the closing notice, so letter('Insurance') gives three lines: the
 * heading, a blank and the notice.
 */
const letter = (heading: string, ...lines: string[]): Sheet => [heading, ...lines, '', 'This page is fictional.']

/**
 * The PDF is awaited before the fax is added, so no fax is stored while its pages are still being
 * made. The fields are spread last, so a caller could replace the page count, which otherwise
 * equals the number of sheets.
 */
async function fax(world: World, sheets: Sheet[], fields: NewFax) {
  return addFax(world, practiceId, { pdf: await pdfOf(sheets), page_count: sheets.length, ...fields })
}

async function seed(world: World): Promise<void> {
  const ago = (minutes: number) => worldAgo(world, minutes)
  const { doctor, insurer, lab, school } = OFFICES
  addFaxNumber(ago(200 * DAY), practiceId, '+15035550109', 'Main fax')
  const [doctorRow] = Object.values(OFFICES).map((office) => addOffice(ago(90 * DAY), practiceId, office))

  const referral = await fax(ago(9 * DAY), [letter('Referral', 'Patient: Owen Castellano', 'For: grief counseling')], {
    number: doctor.fax_number,
    label: 'referral',
    done: true,
  })
  // The contact is dated twenty minutes after the referral came in (9 * DAY - 20 minutes ago), and
  // it needs the fax's row id, so the fax must exist first.
  const owen = contactOf({ name: 'Owen Castellano', phone: '+15035550167' }, minutesAgo(world, 9 * DAY - 20), {
    source: { kind: 'fax', fax_id: referral.row.id },
    referred_by_fax_contact_id: doctorRow?.id ?? '',
  })
  const contact_id = savePerson(world, practiceId, owen).person_id
  // Fax and contact point at each other, so the second half of the link can be set only once the
  // contact has an id.
  referral.row.contact_id = contact_id

  const approval = letter('Prior authorization approved', 'Member: Owen Castellano', '12 visits, code 90834')
  await fax(ago(3 * DAY), [approval], { number: insurer.fax_number, label: 'prior_auth', contact_id, done: true })
  const results = [letter('Laboratory report', 'Vitamin D: 31 ng/mL', 'TSH: 2.1 mIU/L'), letter('Reference ranges')]
  await fax(ago(DAY + 40), results, { number: lab.fax_number, label: 'lab_results', done: true })
  await fax(ago(190), [letter('Request for records', 'Please send the intake summary.')], { number: UNKNOWN_OFFICE })
  await fax(ago(35), ['scan', letter('Medication list', 'None.'), letter('Insurance')], { number: doctor.fax_number })

  // The constant assertion keeps 'outbound' and 'sending' as exact values instead of plain strings
  // when this is spread into a fax's fields.
  const sent = { direction: 'outbound', status: 'sending', cover_page: true, created_by: DEMO.owner } as const
  const summary = [letter('FAX', `To: ${doctor.name}`), letter('Treatment summary', 'Client: Owen Castellano')]
  const delivered = await fax(ago(2 * DAY), summary, {
    ...sent,
    number: doctor.fax_number,
    label: 'records',
    contact_id,
  })
  // A sent fax takes two steps: it is added as sending and then finished, here two minutes later.
  await finishFax(ago(2 * DAY - 2), practiceId, delivered, 'delivered')
  const note = [letter('FAX', `To: ${school.name}`), letter('Attendance note')]
  await finishFax(ago(80), practiceId, await fax(ago(82), note, { ...sent, number: school.fax_number }), 'busy')
}

const choices = (name: string, label: string, all: Record<string, string>): DemoField => ({
  name,
  label,
  value: Object.entries(all).map(([value, words]) => ({ value, label: words })),
})

/**
 * The fax number is the option's value, so the chosen value can be used directly as the sender.
 * Two offices sharing a number would collapse into one option with the later name.
 */
const senderField = choices('number', 'Office', {
  ...Object.fromEntries(Object.values(OFFICES).map(({ fax_number, name }) => [fax_number, name])),
  [UNKNOWN_OFFICE]: 'An unknown office',
})

export function faxDemo({ world, router }: DemoService): Demo {
  return {
    title: 'Fax',
    seed: () => seed(world),
    actions: () => [
      {
        label: 'Fax the practice',
        fields: [senderField, { name: 'pages', label: 'Pages', value: '3' }],
        run: async ({ number = '', pages }) => {
          // Text that is no number, an empty field and 0 become 1; -4 is raised to 1 and 500 is
          // cut to 100. A fraction such as 2.5 passes here, and Array.from then makes 2 sheets.
          const length = Math.min(Math.max(Number(pages) || 1, 1), 100)
          await fax(
            world,
            Array.from({ length }, () => 'scan'),
            { number },
          )
          return 'The fax is in Faxes.'
        },
      },
      {
        label: 'Break off an incoming fax',
        fields: [senderField],
        run: ({ number = '' }) => {
          // This skips the PDF helper, since a fax that broke off has no pages to store.
          addFax(world, practiceId, { number, status: 'failed' })
          return 'It shows as “Didn’t arrive”.'
        },
      },
      {
        label: 'Decide how the next sent fax ends',
        fields: [
          choices('outcome', 'Outcome', {
            busy: 'Line busy',
            no_answer: 'No answer',
            invalid_number: 'Not a fax number',
            held: 'Keeps sending',
          }),
        ],
        run: ({ outcome = '' }) => {
          // The choice is only stored for later; faxes already in the records keep their state.
          faxOf(world, practiceId).nextOutcome = outcome
          return 'Now send a fax.'
        },
      },
      {
        label: 'Deliver what is still sending',
        run: async () => {
          // The filter copies the matches into a new array, so finishing faxes in the loop changes
          // neither the iteration nor the count reported afterwards.
          const sending = faxOf(world, practiceId).faxes.filter(({ row }) => isSending(row))
          for (const one of sending) await finishFax(world, practiceId, one, 'delivered')
          return `Delivered: ${sending.length}.`
        },
      },
      {
        label: 'Lose the answer to the next send',
        run: () => {
          router.fail('POST /faxes', { kind: 'lost-answer' })
          return 'The next fax goes out, and Kivo has to find that out by itself.'
        },
      },
    ],
  }
}
