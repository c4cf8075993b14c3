/*
 * Serves the settings of a line that have their own path, and plays the calendar consent and the
 * voice sample. Each entry of SETTINGS becomes a GET and a PATCH route over one record in
 * line.fields. Connecting a calendar takes two steps: the start-url route notes provider and line,
 * then agreeToCalendar takes the newest note and writes the connection to that line.
 */
import { randomUUID } from 'node:crypto'

import { recordOf, textOf } from '#shared/values/read.ts'

import { lineRecords, ofLine, ofLineAsAdmin, setFields, type Line } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { signedIn, type World } from './world.ts'

/** The records of a line that have a path of their own, and the name that they travel under. */
const SETTINGS = {
  forwarding: 'forwarding_rule',
  'auto-reply': 'auto_reply_rules',
  calendar: 'calendar_config',
  'missed-call-text': 'missed_call_text',
  'call-recording': 'call_recording',
  'ehr/config': 'ehr_config',
}
/** The consent pages that were opened: whose they are, and which line is to be connected. */
const calendarSignIns = (world: World) =>
  world.feature<{ provider: string; lineId: string }[]>('calendarSignIns', () => [])

/** Agrees to the newest consent page. Null when none is open. */
export function agreeToCalendar(world: World): Line | null {
  // The entry is used up even if its line has gone since; the result is then null, and the next
  // call takes the page opened before it.
  const signIn = calendarSignIns(world).pop()
  const line = lineRecords(world).find(({ id }) => id === signIn?.lineId)
  if (!signIn || !line) return null
  const connection = { access_token: randomUUID(), calendar_id: 'appointments@willowcounseling.example' }
  // Connections are kept by provider: adding microsoft leaves google in place, while agreeing to
  // google again replaces its token.
  setFields(line, { calendar_config: { ...recordOf(line.fields?.calendar_config), [signIn.provider]: connection } })
  return line
}

/**
 * Also decides which providers exist: a name without a page here is answered with 404.
 */
const CONSENT_PAGES: Record<string, string> = {
  google: 'https://accounts.google.com/o/oauth2/v2/auth',
  microsoft: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
}

/**
 * Path and field name differ: PATCH /lines/:id/forwarding expects { forwarding_rule: … } in the
 * body, stores it under that name and returns it as data.
 */
export function lineSettingRoutes(world: World): Routes {
  return {
    ...Object.fromEntries(
      Object.entries(SETTINGS).flatMap(([path, name]) => [
        [`GET /lines/:id/${path}`, ofLine(world, (line) => ok({ data: line.fields?.[name] ?? null }))],
        [
          `PATCH /lines/:id/${path}`,
          ofLineAsAdmin(world, (line, { body }) => {
            // Tests for the key, not its value, so an explicit null gets through and clears the
            // setting, while a body without the key is refused.
            if (!(name in recordOf(body))) return refuse(422, 'INVALID_BODY')
            setFields(line, { [name]: recordOf(body)[name] })
            return ok({ data: line.fields?.[name] })
          }),
        ],
      ]),
    ),

    'GET /lines/tts-preview': signedIn(world, ({ query }) =>
      query.get('voice') ? ok({ base64_audio: hum().toString('base64'), mime: 'audio/wav' }) : refuse(422, 'NO_VOICE'),
    ),

    'POST /oauth/:provider/start-url': signedIn(world, ({ params, body }) => {
      const { provider = '' } = params
      const page = CONSENT_PAGES[provider]
      if (!page) return refuse(404, 'PROVIDER_NOT_FOUND')
      calendarSignIns(world).push({ provider, lineId: textOf(recordOf(body).line_id) })
      return ok({ url: `${page}?state=${randomUUID()}` })
    }),

    'POST /lines/:id/repair': ofLineAsAdmin(world, () => ok({ ok: true, message: 'Repair complete' })),
  }
}

/** Half a second of a low tone, in place of a voice. */
function hum(): Buffer {
  // 4000 samples at 8000 a second make the half second, and each sample is one byte.
  const [rate, length] = [8000, 4000]
  // The 44 bytes of a WAV header; the underscores are places that the writes below fill, with
  // numbers in little-endian order.
  const header = Buffer.from('RIFF____WAVEfmt ____________________data____')
  // The size of all that follows the first 8 bytes: 36 more of the header plus 4000 of sound, so
  // 4036.
  header.writeUInt32LE(36 + length, 4)
  // The length of the format block, followed by its values: 1 for PCM, then one channel.
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  // Bytes per second, equal to the sample rate because a sample is one byte. With more channels or
  // bits, this and the block size of 1 below would have to grow.
  header.writeUInt32LE(rate, 28)
  header.writeUInt16LE(1, 32)
  header.writeUInt16LE(8, 34)
  header.writeUInt32LE(length, 40)
  // Samples of 8 bits are unsigned with silence at 128, so the 220 Hz wave swings between 68 and
  // 188 and never leaves the range of a byte.
  const sound = Uint8Array.from({ length }, (_, at) => 128 + 60 * Math.sin((2 * Math.PI * 220 * at) / rate))
  return Buffer.concat([header, sound])
}
