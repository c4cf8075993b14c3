/*
 * Answers the requests around newsletters: listing, starting, editing, previewing and canceling
 * them, plus the designs, templates and notes that go with them. Each route passes through within,
 * which admits admins only and hands over the records of their own practice. ofNewsletter and
 * ofTemplate build on it to find one row and compare versions before a handler runs, so the
 * handlers can change the row straight away. New newsletters get their content from contentFrom,
 * and both thumbnails and previews go through rendered.
 */
import { randomUUID } from 'node:crypto'

import type { EmailBlockSpec } from '#shared/email/email.ts'
import { NOTE_IDS, WORD_SETS, type NewsletterTemplate, type WordSet } from '#shared/newsletters/newsletters.ts'
import { DEFAULT_BRAND_COLOR } from '#shared/practice/brand.ts'
import { oneOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { pictureUrl } from '#standin/email/emailContent.ts'
import { renderEmail } from '#standin/email/emailPreview.ts'
import { adminsOnly } from '#standin/lines.ts'
import { footerAddress, practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { timestamp, type World } from '#standin/world.ts'

import { mailingLists } from './mailingLists.ts'
import {
  addNewsletter,
  DESIGNS,
  newslettersOf,
  type Content,
  type NewsletterRow,
  type PracticeNewsletters,
} from './newsletterRecords.ts'

/**
 * The word set used when a request names none or an unknown one.
 */
const OWN_WORDS: WordSet = 'therapy'

export function newsletterRoutes(world: World): Routes {
  type Handler = (records: PracticeNewsletters, request: Request, practiceId: string) => Answer
  const within = (handler: Handler) =>
    adminsOnly(world, (request, { practiceId }) => handler(newslettersOf(world, practiceId), request, practiceId))
  const practiceName = (id: string) => world.records.practices.find((one) => one.id === id)?.displayName ?? ''

  // The button color is the spec's own if set, then the practice's brand color, then the default.
  function rendered(practiceId: string, spec: EmailBlockSpec, subject: string, emptyFields: readonly string[] = []) {
    return renderEmail(
      { spec, subject },
      {
        practice: practiceName(practiceId),
        color: spec.style.button_color ?? practiceDetailsOf(world, practiceId).brand_color ?? DEFAULT_BRAND_COLOR,
        emptyFields,
        pictureUrl,
      },
    )
  }

  /** A change needs the version that the newsletter has now. */
  const ofNewsletter = (handler: (row: NewsletterRow, request: Request, practiceId: string) => Answer) =>
    within(({ newsletters }, request, practiceId) => {
      const row = newsletters.find(({ id }) => id === request.params.id)
      if (!row) return refuse(404, 'NOT_FOUND')
      const { version } = recordOf(request.body)
      // The version is compared only when the body gives one, which lets a plain GET share this
      // wrapper. A stale version ends here, before the handler can change anything.
      if (version !== undefined && version !== row.version) return refuse(409, 'NEWSLETTER_CHANGED')
      return handler(row, request, practiceId)
    })
  // The list view gets the number of lists instead of their ids, and no content.
  const summary = ({ content: _content, origin: _origin, list_ids, ...row }: NewsletterRow) => ({
    ...row,
    list_count: list_ids.length,
  })
  // Changes the stored row itself and returns it. version and updated_at come last, so fields
  // can't override them: a row at version 3 becomes 4, and the next change must send 4.
  const changed = (row: NewsletterRow, fields: Partial<NewsletterRow>) =>
    Object.assign(row, fields, { version: row.version + 1, updated_at: timestamp(world) })

  const ofTemplate = (handler: (row: NewsletterTemplate, all: PracticeNewsletters, request: Request) => Answer) =>
    within((records, request) => {
      const row = records.templates.find(({ id }) => id === request.params.id)
      if (!row) return refuse(404, 'NOT_FOUND')
      // Stricter than for newsletters: a request without a version is refused too, and that
      // includes a delete.
      return recordOf(request.body).version === row.version
        ? handler(row, records, request)
        : refuse(409, 'DESIGN_CHANGED')
    })

  // Null means that the source was not found. A blank start is a success and returns content whose
  // spec is null, so the two must not be mixed up.
  function contentFrom(source: Record<string, unknown>, records: PracticeNewsletters): Content | null {
    const { type, id, word_set } = source
    if (type === 'blank') return { type: 'blocks', spec: null }
    // Only the id of the import is kept, and values start empty.
    if (type === 'imported')
      return records.imports.some((one) => one.id === id)
        ? { type: 'imported', template_id: textOf(id), values: {} }
        : null
    // Any type other than the ones named is looked up among the practice's templates.
    const spec =
      type === 'kivo_design'
        ? DESIGNS.find(({ design_id }) => design_id === id)?.words[oneOf(WORD_SETS, word_set) ?? OWN_WORDS]
        : (records.templates.find((one) => one.id === id)?.spec as EmailBlockSpec | undefined)
    return spec ? { type: 'blocks', spec } : null
  }

  // A note stays due until its id is in notesSeen.
  const notesOf = ({ notesSeen }: PracticeNewsletters) =>
    ok({ notes: NOTE_IDS.map((id) => ({ id, applies: true, due: !notesSeen.includes(id) })) })

  return {
    'GET /newsletters': within(({ newsletters }, _request, practiceId) => {
      // A missing postal address is the one reason given here for being unavailable; the
      // newsletters are listed all the same.
      const reasons = footerAddress(world, practiceId) ? [] : ['postal_address_required']
      return ok({ newsletters: newsletters.map(summary), availability: { available: reasons.length === 0, reasons } })
    }),
    'POST /newsletters': within((records, { body }, practiceId) => {
      const { name, source, list_ids } = recordOf(body)
      const content = contentFrom(recordOf(source), records)
      const lists = textsIn(list_ids)
      // Both refusals come before addNewsletter, so a failed request stores nothing.
      if (!content) return refuse(404, 'DESIGN_NOT_FOUND')
      // Each list must exist and belong to this practice. With no list ids the check passes, so a
      // draft can start without a list.
      if (!lists.every((id) => mailingLists(world).some((one) => one.list_id === id && one.practiceId === practiceId)))
        return refuse(404, 'LIST_NOT_FOUND')
      const { type, id } = recordOf(source)
      // Gives "kivo_design:monthly-news" for a design, and just "blank" when there is no id.
      const origin = [type, id].filter(Boolean).join(':')
      return ok({
        newsletter: addNewsletter(world, practiceId, { name: textOf(name), content, origin, list_ids: lists }),
      })
    }),

    'GET /newsletters/designs': within((_records, { query }, practiceId) => {
      const word_set = oneOf(WORD_SETS, query.get('word_set')) ?? OWN_WORDS
      // words is taken out so that the answer carries the spec of the chosen word set alone. The
      // thumbnail is rendered per request, since it depends on the practice's name and color.
      const designs = DESIGNS.map(({ words, ...design }) => ({
        ...design,
        word_set,
        spec: words[word_set],
        thumbnail_html: rendered(practiceId, words[word_set], design.name).html,
      }))
      return ok({ word_set, designs })
    }),

    'GET /newsletters/templates': within(({ templates }) => ok({ templates })),
    'POST /newsletters/templates': within((records, { body }) => {
      const { name, spec, from_newsletter_id: from } = recordOf(body)
      const source = records.newsletters.find(({ id }) => id === from)?.content
      // A spec in the body wins over the newsletter named. A blank or imported newsletter has no
      // blocks to save, so without a spec it ends in the 422 below.
      const words = spec ?? (source?.type === 'blocks' && source.spec)
      if (!words) return refuse(422, 'NEWSLETTER_INCOMPLETE')
      const template: NewsletterTemplate = {
        id: `tpl-${randomUUID()}`,
        name: textOf(name),
        origin: 'my_template',
        spec: words,
        version: 1,
        updated_at: timestamp(world),
      }
      records.templates.push(template)
      return ok({ template })
    }),
    'PATCH /newsletters/templates/:id': ofTemplate((template, _all, { body }) => {
      // The version sent has done its work in ofTemplate and is dropped; the new one is counted up
      // from the stored template.
      const { version: _version, ...fields } = recordOf(body)
      Object.assign(template, fields, { version: template.version + 1, updated_at: timestamp(world) })
      return ok({ template })
    }),
    'DELETE /newsletters/templates/:id': ofTemplate((template, all) => {
      // Sets a new array on the practice's record. This lasts because all is the stored record and
      // not a copy.
      all.templates = all.templates.filter((one) => one !== template)
      return ok()
    }),

    'GET /newsletters/notes': within(notesOf),
    'POST /newsletters/notes/:id/seen': within((records, { params }) => {
      const id = oneOf(NOTE_IDS, params.id)
      // An unknown id is ignored and the notes come back unchanged. Marking a note twice does no
      // harm, as notesOf only asks whether the id is present.
      if (id) records.notesSeen.push(id)
      return notesOf(records)
    }),

    'GET /newsletters/:id': ofNewsletter((newsletter) => ok({ newsletter })),
    'PATCH /newsletters/:id': ofNewsletter((newsletter, { body }) => {
      // Only a draft can be edited, and content is the one field taken from the body.
      if (newsletter.status !== 'draft') return refuse(409, 'NEWSLETTER_STATE')
      return ok({ newsletter: changed(newsletter, { content: recordOf(body).content as Content }) })
    }),
    'POST /newsletters/:id/cancel': ofNewsletter((newsletter) => {
      // A second cancel finds the status already canceled and gets a 409.
      if (newsletter.status !== 'scheduled') return refuse(409, 'NEWSLETTER_STATE')
      return ok({ newsletter: summary(changed(newsletter, { status: 'canceled' })) })
    }),
    'POST /newsletters/:id/preview': ofNewsletter((newsletter, { body }, practiceId) => {
      // Renders the spec and subject from the request, not the stored ones, so unsaved edits can
      // be seen. Nothing is stored; the newsletter only supplies its lists for the footer.
      const { spec, subject, empty_fields } = recordOf(body)
      const made = rendered(practiceId, spec as EmailBlockSpec, textOf(subject), textsIn(empty_fields))
      // The footer uses the first list's name only. Without lists, or when the first one has been
      // deleted, it says "our newsletter".
      const names = newsletter.list_ids.map((id) => mailingLists(world).find((one) => one.list_id === id)?.name)
      return ok({
        ...made,
        footer: {
          practice_name: practiceName(practiceId),
          postal_address: footerAddress(world, practiceId),
          reason_line: `You get this because you signed up for ${names[0] ?? 'our newsletter'}.`,
          links: ['Unsubscribe', 'Privacy'],
        },
      })
    }),
  }
}
