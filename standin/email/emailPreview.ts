/*
 * Turns a regular or secure e-mail into an HTML page and plain text, filled with sample values.
 * All rich text passes through one function, which returns HTML and meanwhile collects the words
 * and the fields that had no value. The body therefore has to be built before the result is put
 * together.
 */
import {
  SAMPLE_CLIENT,
  type BlockField,
  type BlockLink,
  type EmailBlockSpec,
  type RichRun,
} from '#shared/email/email.ts'
import type { SecureContent } from '#shared/email/emailTemplates.ts'
import { escapeHtml } from '#shared/values/escapeHtml.ts'

export interface Filled {
  practice: string
  color: string
  /** Of the sample client, these have no value. */
  emptyFields: readonly string[]
  pictureUrl: (id: string) => string
}

const FONTS = { sans: 'Arial, sans-serif', serif: 'Georgia, serif', verdana: 'Verdana, sans-serif' }

/**
 * The type asks for an entry for each BlockField, so a new field doesn't compile until it has a
 * sample value here.
 */
const valuesOf = (practice: string): Record<BlockField, string> => ({
  first_name: SAMPLE_CLIENT.firstName,
  practice_name: practice,
  practice_phone: '(503) 555-0100',
  practice_address: '214 Alder Street, Portland',
  appointment_date: 'Tuesday, March 10',
  appointment_time: '2:30 PM',
  clinician_name: SAMPLE_CLIENT.clinician,
  your_name: 'Dana',
})

const hrefOf = (link: BlockLink) => (link.kind === 'url' ? link.url : `https://forms.kivo.example/${link.name}`)

/** Renders as the service does, and notes which of the e-mail's fields had no value. */
export function renderEmail(
  content: { spec: EmailBlockSpec; subject: string } | { secure: SecureContent },
  { practice, color, emptyFields, pictureUrl }: Filled,
) {
  const values = valuesOf(practice)
  // A field that is empty in three places is reported once.
  const missing = new Set<string>()
  const words: string[] = []

  // Also adds to words and missing, so it has to run once for each list and in reading order; a
  // second call would double the plain text.
  function runs(list: readonly RichRun[]): string {
    const html = list.map((run) => {
      // With first_name among the empty fields and "there" as its fallback, the run shows "there"
      // and first_name is still reported as missing.
      const isEmpty = run.t === 'field' && emptyFields.includes(run.name)
      if (isEmpty) missing.add(run.name)
      const value = run.t === 'field' ? (isEmpty ? run.fallback : values[run.name]) : run.value
      words.push(value)
      // Escaping comes before the line breaks, or the br tags would be escaped too and show up as
      // text. The plain text above gets the value unescaped.
      const safe = escapeHtml(value).replaceAll('\n', '<br>')
      if (run.t === 'link') return `<a href="${escapeHtml(hrefOf(run.href))}" style="color:${color}">${safe}</a>`
      const italic = run.t === 'text' && run.italic ? `<em>${safe}</em>` : safe
      return run.t === 'text' && run.bold ? `<strong>${italic}</strong>` : italic
    })
    words.push('\n')
    return html.join('')
  }

  // Images and dividers have no runs, so they add nothing to the plain text, not even an image's
  // alt text.
  function block(one: EmailBlockSpec['blocks'][number]): string {
    switch (one.type) {
      case 'heading':
        return `<h${one.level} style="margin:0 0 12px">${runs(one.text)}</h${one.level}>`
      case 'text':
        return `<p style="margin:0 0 16px">${runs(one.text)}</p>`
      case 'button':
        return `<p style="margin:0 0 16px"><a href="${escapeHtml(hrefOf(one.href))}" style="display:inline-block;padding:12px 20px;border-radius:8px;background:${color};color:#fff;text-decoration:none">${runs(one.label)}</a></p>`
      case 'image':
        // A picture without a width gets 520, and max-width shrinks it in a narrower window.
        return `<img src="${pictureUrl(one.image_id)}" alt="${escapeHtml(one.alt)}" style="max-width:100%" width="${one.width ?? 520}">`
      case 'divider':
        return '<hr style="border:0;border-top:1px solid #dce4e3;margin:16px 0">'
    }
  }

  const isSecure = 'secure' in content
  const title = isSecure ? content.secure.page_title : content.subject
  const font = isSecure ? FONTS.sans : FONTS[content.spec.style.font]
  // The logo is the practice's name in bold, which a secure message doesn't get.
  const logo = !isSecure && content.spec.style.logo ? `<p style="font-weight:700">${escapeHtml(practice)}</p>` : ''
  const body = isSecure
    ? `<h2>${escapeHtml(title)}</h2><p>${runs(content.secure.body)}</p>`
    : content.spec.blocks.map(block).join('\n')
  const html = `<!doctype html><html><head><meta charset="utf-8"><title>${escapeHtml(title)}</title></head>
<body style="margin:0;padding:24px;font:15px/1.5 ${font};color:#0a3330;background:#fff">${logo}${body}
<p style="color:#4a6260;font-size:12px">${escapeHtml(practice)} · (503) 555-0100</p></body></html>`
  // Each list of runs ends in a newline, so trim takes off the one after the last.
  return { html, text: words.join('').trim(), missing_fields: [...missing] }
}
