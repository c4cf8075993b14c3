/*
 * Serves the legal side of the service: which terms a person still has to accept, the record of
 * acceptances, the list of subprocessors, the agreement as a PDF and the public notice.
 * Acceptances are appended to the shared records of termsOf, and the status is worked out from
 * them on each request. The PDF is put together by hand as text, so its object order and byte
 * offsets have to agree.
 */
import { createHash } from 'node:crypto'

import { recordOf } from '#shared/values/read.ts'

import { ok, type Routes } from './router.ts'
import { requiredTerms, termsOf } from './terms.ts'
import { withToken, type World } from './world.ts'

interface ServiceStatus {
  notice: { title: string; body: string; started_at: string } | null
}

export const serviceStatus = (world: World) => world.feature<ServiceStatus>('serviceStatus', () => ({ notice: null }))

const SUBPROCESSORS = {
  version: '3',
  updated: '2026-03-01',
  effective: '2026-04-01',
  notice_days: 30,
  contact: 'privacy@kivo.example',
  changes: ['Northwind Speech joins for transcripts.'],
  subprocessors: [
    {
      id: 'northwind',
      name: 'Northwind Speech',
      entity: 'Northwind Speech, Inc.',
      purpose: 'Transcripts of voicemails',
      data: 'Recordings',
      phi: 'Yes',
      baa: 'Signed',
      location: 'United States',
      to_confirm: [],
    },
  ],
}

/** Terms and agreements, and who has accepted which version. */
export function legalRoutes(world: World): Routes {
  // Called again after an acceptance is stored, so that answer reflects the new state.
  const statusFor = (sub: string) => {
    const { versions } = termsOf(world)
    const required = requiredTerms(world, sub)
    const about = (document: keyof typeof versions) => ({
      version: String(versions[document]),
      url: `https://kivo.example/${document}`,
      effective_at: 'April 1, 2026',
      summary: null,
    })
    return {
      required,
      due: required,
      current: { terms: about('terms'), privacy: about('privacy'), baa: about('baa') },
    }
  }

  return {
    'GET /legal/status': withToken(world, (_request, { person }) => ok(statusFor(person.sub))),
    'POST /legal/accept': withToken(world, ({ body }, { person: { sub } }) => {
      const { versions, accepted } = termsOf(world)
      const { documents } = recordOf(body)
      // Runs over what is required, not over what was sent, so unknown names and documents that
      // aren't required are ignored. The version recorded is the service's current one, whatever
      // the client saw.
      for (const document of requiredTerms(world, sub))
        if (Array.isArray(documents) && documents.includes(document))
          accepted.push({ sub, document, version: versions[document] })
      return ok(statusFor(sub))
    }),
    'GET /legal/subprocessors': withToken(world, () => ok(SUBPROCESSORS)),
    'GET /legal/baa/document': withToken(world, ({ query }) => {
      const version = query.get('version') ?? String(termsOf(world).versions.baa)
      // The digest below is taken from this same buffer, so it matches the bytes that are sent.
      const pdf = pdfWith(`Business Associate Agreement, version ${version}`)
      return {
        status: 200,
        body: pdf,
        headers: {
          'Content-Type': 'application/pdf',
          'X-Kivo-Baa-Version': version,
          'X-Kivo-Baa-Sha256': createHash('sha256').update(pdf).digest('hex'),
        },
      }
    }),
    'GET /status/notice': () => ok(serviceStatus(world)),
  }
}

/** One page with one line of text. */
function pdfWith(text: string): Buffer {
  // Parentheses delimit a PDF string and a backslash escapes in it, so all three are removed:
  // "version (3)" would print as "version 3".
  const drawing = `BT /F1 18 Tf 72 700 Td (${text.replace(/[()\\]/g, '')}) Tj ET`
  // An object's number is its place in this list plus one, and references such as 4 0 R rely on
  // it, so the order must not change.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${drawing.length} >>\nstream\n${drawing}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ]
  let file = '%PDF-1.4\n'
  // Each offset is taken before its object is appended. The first object follows the nine
  // characters of the header, so its entry reads 0000000009. String lengths serve as byte offsets
  // because latin1 writes one byte per character.
  const places = objects.map((object, at) => {
    const place = file.length
    file += `${at + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  // The reader finds the table through this offset. The table has six entries for five objects, as
  // entry 0 is the head of the free list.
  const start = file.length
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  return Buffer.from(
    `${file}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`,
    'latin1',
  )
}
