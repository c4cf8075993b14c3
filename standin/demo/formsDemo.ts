/*
 * Plays form submissions into the demo world as if clients had filled in the practice's forms,
 * then sorts some of them by status or tag. Answers are built from a client record, passed to the
 * submission player, and the id that comes back is what later automation refers to. The actions
 * reuse the seed's senders and add repeated delivery and a damaged body. Links to the public form
 * pages are worked out from the stored forms each time they are asked for.
 */
import { hostedForms, practiceOf, publishedForm } from '#standin/forms/formRecords.ts'
import { playSubmission, playUpload } from '#standin/forms/playSubmission.ts'
import { automate, deliverAgain, submissions } from '#standin/forms/submissions.ts'
import { websitesOf } from '#standin/forms/websites.ts'
import { timestamp, type World } from '#standin/world.ts'

import type { Demo, DemoAction, DemoService } from './demo.ts'
import { demoForm } from './demoForms.ts'
import { drawnSignature, insuranceCard } from './demoPictures.ts'
import { clientField, CLIENTS, DEMO, STRANGER, worldAgo } from './demoPractice.ts'

/**
 * One client's type stands for all of them, so senders outside CLIENTS, such as the newcomer and
 * the seller, must have a name, an email and a phone too, even if the phone is empty.
 */
type Client = (typeof CLIENTS)['maya']

const NEWCOMER: Client = { name: 'Elena Marsh', phone: STRANGER, email: 'elena.marsh@example.com' }

/**
 * Just the first two words of the name are used: 'Elena Marsh' gives first 'Elena' and last
 * 'Marsh'. A third word would be dropped, and a single word leaves last undefined.
 */
function detailsOf({ name, email, phone }: Client) {
  const [first, last] = name.split(' ')
  return { name: { first, last }, email, phone }
}

/**
 * Both times come from the world passed in, so an intake played in an earlier world is also signed
 * at that earlier time.
 */
const signatureOf = (world: World, { name }: Client) => ({
  typed_name: name,
  drawn_signature: drawnSignature(name),
  signed_date: timestamp(world).slice(0, 10),
  captured_at: timestamp(world),
})

const writeIn = (world: World, client: Client, message: string) =>
  playSubmission(world, demoForm(world, 'contact-us').form_id, { ...detailsOf(client), message }, { contact: client })

/**
 * The card is uploaded while the answers are being built, so the upload exists before the
 * submission that names it. The '__other__' choice goes with concerns__other, which holds the
 * client's own words. The returned id lets the caller tag or close the submission.
 */
function sendIntake(world: World, client: Client): string {
  const { form_id } = demoForm(world, 'new-client-intake')
  const answers = {
    ...detailsOf(client),
    born: '1991-04-18',
    concerns: ['anxiety', 'work_stress', '__other__'],
    concerns__other: 'Sleep',
    story:
      'I started a new job in the spring and haven’t slept well since. I keep going over the day at night, and it has begun to affect how I am with my family.',
    visits: 'either',
    emergency: 'Sam, my brother, (503) 555-0111',
    card: [playUpload(world, form_id, { name: 'insurance-card.png', type: 'image/png', bytes: insuranceCard() })],
    signature: signatureOf(world, client),
  }
  return playSubmission(world, form_id, answers, { contact: client })
}

/**
 * Sends nothing itself: it returns pairs of form key and answers for a caller to submit. Both
 * pairs share one signature object, so changing it in one would change the other.
 */
export function consentAnswers(world: World, client: Client) {
  const signed = { name: detailsOf(client).name, signature: signatureOf(world, client) }
  return [
    ['consent-to-treatment', { ...signed, agreed: true }],
    ['telehealth-agreement', { ...signed, place: 'My home office in Vancouver, WA', private: true }],
  ] as const
}

function seed(world: World): void {
  // Hours are turned into the minutes worldAgo takes, so ago(0.6) lies 36 minutes back and ago(9 *
  // 24) nine days.
  const ago = (hours: number) => worldAgo(world, hours * 60)
  automate(world, sendIntake(ago(9 * 24), CLIENTS.jordan), { status: 'closed' })
  const seller = { name: 'Rank Booster', phone: '', email: 'offers@example.net' }
  automate(world, writeIn(ago(70), seller, 'We can put your website on the first page of every search.'), {
    status: 'spam',
  })
  // Called for its effect alone, as the returned form is not used here.
  demoForm(world, 'request-a-visit')
  websitesOf(world, DEMO.practiceId).push(
    { domain_id: 'willow-main', normalized_domain: 'willowcounseling.example', is_primary: true },
    { domain_id: 'willow-groups', normalized_domain: 'willowgroups.example', is_primary: false },
  )
  const onWebsite = demoForm(world, 'contact-us')
  Object.assign(onWebsite, { embed_enabled: true, origins: ['https://willowcounseling.example'] })
  sendIntake(ago(3), CLIENTS.priya)
  automate(world, writeIn(ago(0.6), NEWCOMER, 'Do you have evening openings? I work until five.'), {
    tags: ['Evenings'],
  })
}

export function formsDemo({ world }: DemoService): Demo {
  // The form field sends a phone number, and a number that belongs to no listed client falls back
  // to the newcomer.
  const clientOf = (phone?: string) => Object.values(CLIENTS).find((one) => one.phone === phone) ?? NEWCOMER
  // Takes the submission stored last for this practice, whatever its date, and gives an empty id
  // when there is none.
  const newest = () => submissions(world).findLast((one) => one.practiceId === DEMO.practiceId)?.submission_id ?? ''
  const action = (
    label: string,
    said: string,
    run: (values: Record<string, string>) => unknown,
    fields: DemoAction['fields'] = [],
  ) => ({
    label,
    fields,
    // The result of run is dropped and a promise would not be awaited; the fixed sentence comes
    // back unless run throws.
    run: (values: Record<string, string>) => {
      run(values)
      return said
    },
  })
  // Well-formed JSON, with brackets that balance, but the message is an array nested 5000 deep. It
  // is passed as ready text where the other submissions pass an object of answers.
  const nested = `{"fields":{"message":${'['.repeat(5000)}${']'.repeat(5000)}}}`

  return {
    title: 'Forms',
    seed: () => seed(world),
    sealsTo: { scope_type: 'inbox', scope_id: DEMO.owner },
    // A form gets a link only if its hosted page is on and it has a published version.
    links: () =>
      hostedForms(world)
        .filter((form) => form.hosted_page_enabled && publishedForm(world, form.form_id))
        .map(({ name, practiceId, form_slug }) => ({
          label: `Fill in “${name}”`,
          href: `/f/${practiceOf(world, practiceId)?.slug}/${form_slug}`,
        })),
    actions: () => [
      action('Send a signed intake', 'The intake is in the inbox.', ({ from }) => sendIntake(world, clientOf(from)), [
        clientField,
      ]),
      action('Send a damaged submission', 'The inbox reports one that could not be opened.', () =>
        playSubmission(world, demoForm(world, 'contact-us').form_id, nested),
      ),
      action('Deliver the newest again', 'The inbox shows it once.', () => deliverAgain(world, newest())),
      action(
        'Tag the newest',
        'The tag shows when the inbox next opens.',
        ({ tag = '' }) => automate(world, newest(), { tags: [tag] }),
        [{ name: 'tag', label: 'Tag', value: 'Urgent' }],
      ),
    ],
  }
}
