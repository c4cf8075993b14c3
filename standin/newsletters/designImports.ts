/*
 * Takes in finished HTML as a newsletter design: it refuses some input outright, cleans the rest
 * and lists the areas that can be edited. The check route only reports, while the import route
 * runs the same two steps and stores the result for the caller's practice. Swapping an image later
 * changes the stored HTML and the field's default together, and raises the version.
 */
import { randomUUID } from 'node:crypto'

import type { ImportField } from '#shared/newsletters/designImports.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { utf8Size } from '#shared/values/utf8Size.ts'
import { pictureUrl } from '#standin/email/emailContent.ts'
import { escapeHtml } from '#standin/htmlPage.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { newslettersOf } from './newsletterRecords.ts'

/**
 * The groups are the tag, the attributes before and after the marker, the area's name, and the
 * words up to the next tag. For <p data-kivo-edit="intro">Hello <b>you</b></p> the words are
 * "Hello ". The name's narrow alphabet also lets it go into a RegExp unescaped further down.
 */
const AREA = /<(\w+)([^>]*?)\sdata-kivo-edit="([a-z0-9_-]{1,40})"([^>]*)>(?:([^<]*)<)?/g
/**
 * The space before alt keeps an attribute such as data-alt from matching.
 */
const altIn = (attributes: string) => /\salt="([^"]*)"/.exec(attributes)?.[1] ?? ''
const kindOf = (tag: string) => (tag === 'img' ? 'image' : tag === 'a' ? 'link_text' : 'text')

/**
 * Areas are numbered in document order, so the third gets path 0.2. An image has no words, so its
 * alt text is the default.
 */
const areasOf = (html: string): ImportField[] =>
  [...html.matchAll(AREA)].map(([, tag = '', before = '', name = '', after = '', words = ''], place) => ({
    name,
    kind: kindOf(tag.toLowerCase()),
    path: `0.${place}`,
    default: tag.toLowerCase() === 'img' ? altIn(before + after) : words.trim(),
  }))

/** Does as much of the service's cleaning as a believable report needs. */
function clean(html: string) {
  // Scripts, frames and forms go with all they hold; the html, head and body tags go but their
  // contents stay.
  const cleaned = html
    .replace(/<(script|iframe|form)\b[\s\S]*?<\/\1\s*>/gi, '')
    .replace(/\son\w+="[^"]*"/gi, '')
    .replace(/<\/?(?:html|head|body|!doctype)[^>]*>/gi, '')
  // Reading the fields after cleaning means that an area inside a removed form is not offered.
  const fields = areasOf(cleaned)
  const lacksAlt = fields.some((field) => field.kind === 'image' && !field.default.trim())
  const report = [
    {
      key: 'scripts',
      text: cleaned.length < html.length ? 'Removed what isn’t safe in email.' : 'Nothing unsafe was found.',
      tone: 'info',
    },
    { key: 'footer', text: 'Your footer goes at the bottom.', tone: 'info' },
    ...(lacksAlt ? [{ key: 'alt_text', text: 'An image has no description.', tone: 'fix' }] : []),
  ]
  return { report, fields, cleaned_html: cleaned, image_warning: null }
}

/**
 * Null means that the HTML is accepted. Exactly 102,400 bytes still passes.
 */
function refusalOf(html: string): Answer | null {
  const bytes = utf8Size(html)
  if (bytes > 102_400) return refuse(413, 'TOO_LARGE', { bytes })
  // href="{{booking_link}}" passes, while href="{{first_name}}" is refused. Fields in running text
  // are not looked at.
  if (/="[^"]*\{\{(?!kivo_footer|booking_link)[^"]*"/.test(html))
    return refuse(422, 'MERGE_FIELD_IN_ATTRIBUTE', { where: ['a link or an image'] })
  const link = /href="(javascript:[^"]*)"/i.exec(html)?.[1]
  return link ? refuse(422, 'LINK_NOT_ALLOWED', { link }) : null
}

export function designImportRoutes(world: World): Routes {
  const importsOf = (practiceId: string) => newslettersOf(world, practiceId).imports
  return {
    'POST /email/imports/check': adminsOnly(world, ({ body }) => {
      const html = textOf(recordOf(body).html)
      return refusalOf(html) ?? ok(clean(html))
    }),
    'POST /email/imports': adminsOnly(world, ({ body }, { practiceId }) => {
      const { html, name } = recordOf(body)
      // The refusal is judged on the HTML as sent, before cleaning could take the evidence out.
      const refusal = refusalOf(textOf(html))
      if (refusal) return refusal
      const { cleaned_html, fields } = clean(textOf(html))
      const design = { id: `imp-${randomUUID()}`, name: textOf(name), html: cleaned_html, fields, version: 1 }
      importsOf(practiceId).push(design)
      return ok({ design })
    }),
    'GET /email/imports/:id': adminsOnly(world, ({ params }, { practiceId }) => {
      const design = importsOf(practiceId).find(({ id }) => id === params.id)
      return design ? ok({ design }) : refuse(404, 'NOT_FOUND')
    }),
    'PATCH /email/imports/:id': adminsOnly(world, ({ params, body }, { practiceId }) => {
      const design = importsOf(practiceId).find(({ id }) => id === params.id)
      const { version, image } = recordOf(body)
      const { field: name, image_id, alt } = recordOf(image)
      const field = design?.fields.find((one) => one.name === name && one.kind === 'image')
      // The order decides the answer: a missing design is 404 and a stale version 409, even if the
      // field is unknown too.
      if (!design) return refuse(404, 'NOT_FOUND')
      if (version !== design.version) return refuse(409, 'DESIGN_CHANGED')
      if (!field) return refuse(422, 'UNKNOWN_FIELD')
      field.default = textOf(alt)
      // The new tag keeps the marker, so the next swap can find it again.
      const picture = `<img data-kivo-edit="${field.name}" src="${pictureUrl(textOf(image_id))}" alt="${escapeHtml(textOf(alt))}" style="max-width:100%">`
      // A function as the replacement keeps signs such as $& in the alt text from being read as
      // patterns.
      design.html = design.html.replace(new RegExp(`<img[^>]*data-kivo-edit="${field.name}"[^>]*>`, 'i'), () => picture)
      design.version += 1
      return ok({ design })
    }),
  }
}
