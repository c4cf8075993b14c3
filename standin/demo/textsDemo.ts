/*
 * Fills the demo lines with past conversations and plays what clients, carriers and the network do
 * to texts afterwards. Incoming texts end in `textFromClient`; those that may carry a keyword pass
 * through `clientTexts` first, which updates the opt-out list. Past outgoing texts are stored
 * directly as delivered envelopes, while the one scheduled text takes the normal sending path.
 * Seeding is asynchronous because a photo has to be drawn before the rest is written.
 */
import { randomUUID } from 'node:crypto'

import { DAY_MS } from '#shared/time/day.ts'
import { unreachable } from '#standin/contacts/reach.ts'
import { addEnvelope, phoneHash, sealedToLine } from '#standin/envelopes.ts'
import { lineRecords, type Line } from '#standin/lines.ts'
import { landlines, limitReached, sendText, textFromClient, type Media } from '#standin/messages.ts'
import { quickRepliesOf } from '#standin/practice/messagingSettings.ts'
import { appointments } from '#standin/schedule/records.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { clientField, CLIENTS, DAY, DEMO, lineField, minutesAgo, SENDERS, STRANGER } from './demoPractice.ts'

const { maya, jordan, priya, theo, grace, noah } = CLIENTS

const QUICK_REPLIES = {
  'Got your message': 'Thanks for your message. We’ll get back to you today.',
  Confirmed: 'You’re all set. See you at your visit.',
  'Running behind': 'We’re running a few minutes behind today. Thanks for your patience.',
  Parking: 'Parking is behind the building. Take the side door up to suite 210.',
}

/** Minutes ago, who wrote, and the words. */
export type DemoText = [
  ago: number,
  from: 'client' | 'practice' | 'missed_call_text' | 'appointment_reminder',
  body: string,
]

const REMINDER = 'Willow Counseling: reminder of your appointment tomorrow at 3:00 PM. Reply STOP to opt out.'

/**
 * Within a thread the texts stand from oldest to newest, so `ago` falls: 2 * DAY and then 2 * DAY
 * - 35 is a reply 35 minutes later. Without a `lineId` the thread belongs to the front desk's
 * line.
 */
const THREADS: { phone: string; lineId?: string; texts: DemoText[] }[] = [
  {
    phone: grace.phone,
    texts: [
      [3 * DAY + 94, 'missed_call_text', 'Sorry we missed your call. Text us here and we’ll get back to you today.'],
    ],
  },
  { phone: noah.phone, texts: [[DAY + 200, 'appointment_reminder', REMINDER]] },
  {
    phone: theo.phone,
    lineId: DEMO.ownersLine,
    texts: [
      [2 * DAY, 'practice', 'Here’s the breathing exercise we talked about: example.com/box-breathing'],
      [2 * DAY - 35, 'client', 'Thank you. I tried it on the bus and it helped.'],
    ],
  },
  {
    phone: priya.phone,
    texts: [[DAY + 30, 'practice', 'Hi Priya, could you text us a photo of your new insurance card?']],
  },
  { phone: jordan.phone, texts: [[300, 'practice', 'Hi Jordan, your receipt for last week is ready at the desk.']] },
  {
    phone: STRANGER,
    texts: [[48, 'client', 'Hello, I found you on example.org/therapists. Are you taking new clients?']],
  },
  {
    phone: maya.phone,
    texts: [
      [DAY + 130, 'appointment_reminder', REMINDER],
      [DAY + 100, 'client', 'See you then!'],
      [26, 'client', 'Hi, a meeting at work got moved.'],
      [25, 'client', 'Is there any chance I could come at 4 instead of 3 today?'],
      [19, 'practice', 'Let me check with Dana.'],
      [17, 'practice', '4:00 works. I’ve moved you, no need to do anything else.'],
      [6, 'client', 'You’re a lifesaver, thank you!'],
    ],
  },
]

/**
 * Draws a made-up insurance card as SVG and turns it into a JPEG. `sharp` is imported here, so it
 * is loaded only once a photo is wanted. `size` counts the bytes of the JPEG, not the longer
 * base64 text.
 */
async function cardPhoto(): Promise<Media> {
  const { default: sharp } = await import('sharp')
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="720">
    <rect width="960" height="720" fill="#b08d68"/>
    <g transform="rotate(-4 480 360)">
      <rect x="110" y="130" width="740" height="460" rx="30" fill="#fbfbf8"/>
      <path d="M110 250v-90a30 30 0 0 1 30-30h680a30 30 0 0 1 30 30v90z" fill="#2f5d9b"/>
      <circle cx="185" cy="190" r="32" fill="#fbfbf8"/>
      <path d="M170 330h330M170 400h460M170 460h260M170 520h400" stroke="#c3c9d1" stroke-width="22" stroke-linecap="round"/>
    </g>
  </svg>`
  const bytes = await sharp(Buffer.from(drawing)).jpeg().toBuffer()
  return { mime: 'image/jpeg', size: bytes.length, data_b64: bytes.toString('base64'), filename: 'insurance-card.jpg' }
}

/**
 * A client's text takes the same path as a live one, only with an earlier time. Anything else
 * becomes an outgoing envelope: a person's text carries a `sender_id` inside the sealed part, an
 * automatic one names its kind in `meta.automatic`, for example `missed_call_text`. Spreading
 * `false` adds no field, so each envelope has just one of the two.
 */
export function addPastText(world: World, lineId: string, phone: string, [ago, from, body]: DemoText): void {
  const created_at = minutesAgo(world, ago)
  if (from === 'client') return void textFromClient(world, lineId, { from: phone, body, created_at })
  const byPerson = from === 'practice'
  addEnvelope(world, lineId, {
    type: 'sms_message',
    created_at,
    meta: { direction: 'outbound', delivery_status: 'delivered', ...(!byPerson && { automatic: from }) },
    ...sealedToLine(world, lineId, {
      direction: 'outbound',
      to_number: phone,
      body,
      ...(byPerson && { sender_id: DEMO.colleague }),
    }),
  })
}

/** "Cancel" opts out of texts as "Stop" does, though a client may have meant their appointment. */
function clientTexts(world: World, line: Line, from: string, body: string, created_at = minutesAgo(world, 0)): void {
  // Only a text that consists of the keyword alone counts: " Stop " matches after trimming and
  // lowercasing, "stop please" does not.
  const keyword = body.trim().toLowerCase()
  const records = unreachable(world, line.practiceId)
  const optsOut = ['stop', 'cancel'].includes(keyword)
  // The number is taken out before it may be added again, so a client who writes "Stop" twice is
  // listed once. For "start" the removal is all that happens.
  if (optsOut || keyword === 'start') records.optedOut = records.optedOut.filter((phone) => phone !== from)
  if (optsOut) records.optedOut.push(from)
  // Looks for a booked visit under the same phone hash that starts after the text was written. For
  // a backdated text that means after its own time, not after now.
  const visit = appointments(world).find(
    (one) => one.contact_hash === phoneHash(from) && one.status === 'booked' && one.starts_at > created_at,
  )
  // The hint is true only for "cancel", the word that could be about a visit. The visit's id and
  // start are added for "stop" too, and are undefined when none is booked.
  const hint = { appointment_hint: keyword === 'cancel', appointment_id: visit?.id, starts_at: visit?.starts_at }
  const meta = optsOut ? { opt_out: { keyword, ...hint } } : {}
  textFromClient(world, line.id, { from, body, meta, created_at })
}

async function seed(world: World): Promise<void> {
  // Awaited before anything is written, so a failure to draw the photo leaves the world without
  // half of these texts. Everything after it runs without a pause.
  const media = [await cardPhoto()]
  for (const { phone, lineId = DEMO.frontDesk, texts } of THREADS)
    for (const text of texts) addPastText(world, lineId, phone, text)
  const line = lineRecords(world).find(({ id }) => id === DEMO.frontDesk)
  // Falls 20 minutes after this client's reminder, which is at DAY + 200, so the "Cancel" reads as
  // an answer to it.
  if (line) clientTexts(world, line, noah.phone, 'Cancel', minutesAgo(world, DAY + 180))
  textFromClient(world, DEMO.frontDesk, {
    from: priya.phone,
    body: 'Here it is',
    media,
    created_at: minutesAgo(world, 95),
  })

  // 9:00 local time two days ahead, in milliseconds: seeded on a Monday at 15:20, the text is due
  // on Wednesday at 9:00.
  const sendAt = new Date(world.now() + 2 * DAY_MS).setHours(9, 0, 0, 0)
  const body = 'Good morning Jordan. Please bring the signed form on your next visit.'
  if (line) sendText(world, line, { to: jordan.phone, body, senderId: DEMO.colleague, sendAt })

  const replies = Object.entries(QUICK_REPLIES).map(([label, words]) => ({ id: randomUUID(), label, body: words }))
  quickRepliesOf(world, DEMO.practiceId).push(...replies)
}

export function textsDemo({ world, router }: DemoService): Demo {
  // Read anew on each call, so the action's label, its switch and its answer follow the current
  // state.
  const limit = () => limitReached(world, DEMO.practiceId)
  return {
    title: 'Texts',
    seed: () => seed(world),
    actions: () => [
      {
        label: 'A client texts',
        fields: [
          clientField,
          lineField(world),
          { name: 'body', label: 'Text', value: 'Running ten minutes late, sorry!' },
        ],
        // `clientTexts` gets no time here and so takes the present one.
        run: ({ from = STRANGER, line: id, body = '' }) => {
          const line = lineRecords(world).find((one) => one.id === id)
          if (!line) return 'That line is gone.'
          clientTexts(world, line, from, body)
          return 'The text is on its way. “Stop” and “Cancel” opt out, and “Start” opts in again.'
        },
      },
      {
        label: 'A client texts a photo',
        fields: [clientField],
        run: async ({ from = STRANGER }) => {
          textFromClient(world, DEMO.frontDesk, { from, body: '', media: [await cardPhoto()] })
          return 'The photo is on the front desk’s line.'
        },
      },
      {
        label: 'Someone without a phone number texts',
        fields: [
          { name: 'from', label: 'Sender', value: SENDERS.map((value) => ({ value, label: value })) },
          { name: 'body', label: 'Text', value: 'Your refill is ready for pickup.' },
        ],
        // Goes straight to `textFromClient`, so a keyword sent under such a name leaves the
        // opt-out list alone.
        run: ({ from = '', body = '' }) => {
          textFromClient(world, DEMO.frontDesk, { from, body })
          return 'The text is on the front desk’s line.'
        },
      },
      {
        label: 'A client’s number becomes a landline',
        fields: [clientField],
        // The number joins the landlines for good as far as these actions go; none of them takes
        // it off again.
        run: ({ from = '' }) => {
          landlines(world).push(from)
          return 'Their carrier refuses the practice’s texts from now on, a second after taking them.'
        },
      },
      {
        label: 'Lose the answer to the next text',
        run: () => {
          // Kivo asks a second time by itself.
          router.fail('POST /lines/:id/sms/send', { kind: 'lost-answer' }, 2)
          return 'The next text goes out, but Kivo gets no answer.'
        },
      },
      {
        label: limit().reached ? 'Lift today’s texting limit' : 'Reach today’s texting limit',
        run: () => {
          limit().reached = !limit().reached
          return limit().reached ? 'Outgoing texts are refused from now on.' : 'Outgoing texts are accepted again.'
        },
      },
    ],
  }
}
