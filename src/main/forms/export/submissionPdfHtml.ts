/*
 * Builds the complete HTML document from which the PDF is made. `buildSubmissionPdfHtml` writes
 * one section per form and lets `answerHtml` fill each answer's cell according to its kind. Text
 * from a submission is escaped at the point where it enters the markup, so new output has to go
 * through `escapeHtml`, `line` or `muted` as well.
 */
import { signedAtText, wrappableAnswer, type InboxAnswer } from '#shared/forms/formsInbox.ts'
import { formatDate } from '#shared/time/day.ts'
import { escapeHtml } from '#shared/values/escapeHtml.ts'
import { fileSize, plural } from '#shared/values/words.ts'

export interface PdfInput {
  person: string | null
  packetTitle: string | null
  /** `answers` is null for a form that could not be opened. */
  forms: { title: string; receivedAt: number; answers: InboxAnswer[] | null }[]
  /** The practice's. Its clock is named, since the file is read elsewhere. */
  timeZone: string | null
  exportedAt: number
}

/**
 * Fixed columns and breaks inside long words keep a long answer on the page. Each form after the
 * first starts a new page.
 */
const STYLE = `
@page { size: Letter; margin: 0.6in }
body { margin: 0; font: 13px/1.5 system-ui, sans-serif; color: #1f2937; print-color-adjust: exact }
h1 { margin: 0; font-size: 22px }
h2 { margin: 20px 0 0; font-size: 16px }
h1, h2, th, td { overflow-wrap: anywhere }
h1, h2, th, td, p { unicode-bidi: plaintext }
p { margin: 0 }
.muted, footer { color: #5b6472 }
section + section { break-before: page }
table { width: 100%; margin-top: 12px; border-collapse: collapse; table-layout: fixed }
tr { break-inside: avoid }
th, td { padding: 7px 12px 7px 0; border-top: 1px solid #e5e7eb; text-align: start; vertical-align: top }
th { width: 34%; font-weight: 600 }
img { display: block; max-width: 280px; max-height: 120px }
footer { margin-top: 24px; font-size: 11px }`

const line = (text: string) => `<p>${escapeHtml(text)}</p>`
/**
 * Gives an empty string for null or empty text, so that callers can join the parts and fall back
 * with `||`.
 */
const muted = (text: string | null) => (text ? `<p class="muted">${escapeHtml(text)}</p>` : '')

function answerHtml(answer: InboxAnswer, timeZone: string | null): string {
  switch (answer.kind) {
    case 'files': {
      // Sizes under 1,024 bytes are raised to that, so a file of 300 bytes is shown as one of
      // 1,024.
      const files = answer.files.map(
        ({ file_name, size_bytes }) =>
          `<p>${escapeHtml(file_name)} <span class="muted">(${fileSize(Math.max(size_bytes, 1024))})</span></p>`,
      )
      return files.join('') || muted('No file')
    }
    case 'signature': {
      const parts = [
        answer.signatureImage ? `<img alt="Signature" src="${escapeHtml(answer.signatureImage)}">` : '',
        answer.text && line(`Signed by ${answer.text}`),
        muted(answer.signedDate),
        muted(signedAtText(answer.signedAt, timeZone)),
      ]
      // "Not signed" appears only if image, name, date and time are all absent.
      return parts.join('') || muted('Not signed')
    }
    case 'text':
      // Escaping comes first, or the added `<br>` would itself be printed as text. A Windows line
      // ending counts as one break.
      return escapeHtml(answer.text).replace(/\r\n?|\n/g, '<br>') || muted('Not answered')
  }
}

export function buildSubmissionPdfHtml({ person, packetTitle, forms, timeZone, exportedAt }: PdfInput): string {
  const zone = timeZone ?? undefined
  // Shown under the heading with the number of forms. A single form outside a packet goes without
  // that line, as its title already heads the section.
  const title = packetTitle ?? forms[0]?.title ?? 'Form submission'
  const sections = forms.map(({ title, receivedAt, answers }) => {
    // Stays undefined when `answers` is null, which selects the sentence about the unopened form.
    // An empty list still gives a table, without rows.
    const rows = answers
      ?.map(wrappableAnswer)
      .map((answer) => `<tr><th>${escapeHtml(answer.label)}</th><td>${answerHtml(answer, timeZone)}</td></tr>`)
    return `<section><h2>${escapeHtml(title)}</h2>
      ${muted(`Received ${formatDate(receivedAt, 'weekdayDate', zone)}, ${formatDate(receivedAt, 'zonedClock', zone)}`)}
      ${rows ? `<table>${rows.join('')}</table>` : line('This form couldn’t be opened on this computer. Its answers are not in this file.')}
    </section>`
  })
  // The policy lets images load from `data:` only and runs no scripts, so rendering fetches
  // nothing from the network. Inline styles are allowed because `STYLE` is one.
  return `<!doctype html><html lang="en"><head><meta charset="utf-8">
    <meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
    <title>${escapeHtml(title)}</title><style>${STYLE}</style></head><body>
    <header><h1>${escapeHtml(person ?? 'Form submission')}</h1>
    ${packetTitle || forms.length > 1 ? muted(`${title} · ${plural(forms.length, 'form')}`) : ''}</header>
    ${sections.join('')}
    <footer>Exported from Kivo on ${formatDate(exportedAt, 'date', zone)}.</footer></body></html>`
}
