import { randomUUID } from 'node:crypto'

import { recordOf, textOf } from '#shared/read.ts'

import { ofLine, ofLineAsAdmin, setFields, type Line } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { signedIn, type World } from './world.ts'

/** The records of a line that have a path of their own, and the name that they travel under. */
const SETTINGS = {
  forwarding: 'forwarding_rule',
  'auto-reply': 'auto_reply_rules',
  'ai-assistant': 'ai_assistant_config',
  calendar: 'calendar_config',
  'missed-call-text': 'missed_call_text',
  'call-recording': 'call_recording',
  'ehr/config': 'ehr_config',
}
/** How long a test of the crisis line takes. */
const TEST_MS = 4000
const TEXTING_FEE_CENTS = 400
const CONSENT_PAGES: Record<string, string> = {
  google: 'https://accounts.google.com/o/oauth2/v2/auth',
  microsoft: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
}

interface Faq {
  id: string
  question: string
  answer: string
  category: string | null
}

export function lineSettingRoutes(world: World): Routes {
  const tests = () => world.feature<Record<string, number>>('crisisTests', () => ({}))
  const faqsOf = (line: Line) => (line.fields?.ai_faqs ?? []) as Faq[]

  return {
    ...Object.fromEntries(
      Object.entries(SETTINGS).flatMap(([path, name]) => [
        [`GET /lines/:id/${path}`, ofLine(world, (line) => ok({ data: line.fields?.[name] ?? null }))],
        [
          `PATCH /lines/:id/${path}`,
          ofLineAsAdmin(world, (line, { body }) => {
            if (!(name in recordOf(body))) return refuse(422, 'INVALID_BODY')
            setFields(line, { [name]: recordOf(body)[name] })
            return ok({ data: line.fields?.[name] })
          }),
        ],
      ]),
    ),

    // Nobody in a crisis is on the other end of this number.
    'GET /lines/:id/crisis': ofLine(world, (line) =>
      ok({ data: line.fields?.crisis_config ?? {}, lifeline: '+15035550199' }),
    ),
    'PATCH /lines/:id/crisis': ofLineAsAdmin(world, (line, { body }) => {
      setFields(line, { crisis_config: recordOf(body).crisis_config })
      return ok({ data: line.fields?.crisis_config })
    }),
    'POST /lines/:id/crisis/test': ofLineAsAdmin(world, () => {
      const test_id = randomUUID()
      tests()[test_id] = world.now()
      return ok({ test_id })
    }),
    'GET /lines/:id/crisis/test/:test': ofLine(world, (line, { params }) => {
      const started = tests()[params.test ?? '']
      if (started === undefined) return refuse(404, 'TEST_NOT_FOUND')
      if (world.now() - started < TEST_MS) return ok({ data: { status: 'running', results: [] } })
      return ok({ data: { status: 'done', results: line.members.map((sub) => ({ sub, reached: true })) } })
    }),

    'GET /lines/:id/ai-learning': ofLine(world, (line) => ok({ data: { faqs: faqsOf(line) } })),
    'POST /lines/:id/ai-learning/feedback': ofLine(world, () => ok()),
    'POST /lines/:id/ai-learning/faq': ofLineAsAdmin(world, (line, { body }) => {
      const { question, answer, category } = recordOf(body)
      const faq = { id: randomUUID(), question: textOf(question), answer: textOf(answer), category: category ?? null }
      setFields(line, { ai_faqs: [...faqsOf(line), faq] })
      return ok({ data: faq })
    }),
    'DELETE /lines/:id/ai-learning/faq/:faq': ofLineAsAdmin(world, (line, { params }) => {
      setFields(line, { ai_faqs: faqsOf(line).filter((faq) => faq.id !== params.faq) })
      return ok()
    }),

    'GET /lines/tts-preview': signedIn(world, ({ query }) =>
      query.get('voice') ? ok({ base64_audio: hum().toString('base64'), mime: 'audio/wav' }) : refuse(422, 'NO_VOICE'),
    ),

    'POST /oauth/:provider/start-url': signedIn(world, ({ params }) => {
      const page = CONSENT_PAGES[params.provider ?? '']
      return page ? ok({ url: `${page}?state=${randomUUID()}` }) : refuse(404, 'PROVIDER_NOT_FOUND')
    }),

    'GET /lines/:id/texting-fee': ofLine(world, () => ok({ fee_cents: TEXTING_FEE_CENTS, texting_available: true })),
    'GET /lines/:id/texting/10dlc-optin-preview': ofLine(world, (line) =>
      ok({
        messageFlow: `Clients agree on the practice's intake form to get texts from ${line.displayName}.`,
        optinMessage: 'You will get texts about your appointments. Reply STOP to stop them.',
        method: 'web_form',
        pageUrl: '',
      }),
    ),
    'POST /lines/:id/submit-10dlc': ofLineAsAdmin(world, (line, { body }) => {
      if (line.fields?.campaign_status) return ok({ ok: true, message: 'Already submitted', already_submitted: true })
      if (recordOf(body).accept_fee_cents !== TEXTING_FEE_CENTS)
        return refuse(402, 'FEE_NOT_ACCEPTED', { fee_cents: TEXTING_FEE_CENTS })
      setFields(line, { campaign_status: 'PENDING' })
      return ok({ ok: true, message: 'Submitted' })
    }),
    'POST /lines/:id/refresh-10dlc': ofLine(world, (line) => {
      if (line.fields?.campaign_status === 'PENDING') setFields(line, { campaign_status: 'VERIFIED' })
      return ok({ ok: true, campaign_status: line.fields?.campaign_status ?? null, sms_enabled: true })
    }),
    'POST /lines/:id/repair': ofLineAsAdmin(world, () => ok({ ok: true, message: 'Repair complete' })),
  }
}

/** Half a second of a low tone, in place of a voice. */
function hum(): Buffer {
  const [rate, length] = [8000, 4000]
  const header = Buffer.from('RIFF____WAVEfmt ____________________data____')
  header.writeUInt32LE(36 + length, 4)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate, 28)
  header.writeUInt16LE(1, 32)
  header.writeUInt16LE(8, 34)
  header.writeUInt32LE(length, 40)
  const sound = Uint8Array.from({ length }, (_, at) => 128 + 60 * Math.sin((2 * Math.PI * 220 * at) / rate))
  return Buffer.concat([header, sound])
}
