/*
 * Answers the HTTP requests with which a practice edits its e-mail templates, pictures and
 * automatic e-mails. A guard signs the caller in and finds the content of the caller's practice,
 * which the handlers change in place, so a later request sees the change. Template words go
 * through one reader before they are stored or rendered, and previews and tests share one
 * renderer. The route that serves pictures has no guard and looks through all practices.
 */
import { randomUUID } from 'node:crypto'

import { resolveKivoConfig } from '#shared/account/kivoConfig.ts'
import { BLOCK_FIELDS, BlockSpecSchema } from '#shared/email/email.ts'
import { SecureContentSchema, type EmailTemplate } from '#shared/email/emailTemplates.ts'
import { DEFAULT_BRAND_COLOR } from '#shared/practice/brand.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { journeySettings } from '#standin/automations/journeys.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { timestamp, type Caller, type World } from '#standin/world.ts'

import { addEmailImage, emailContentOf, type EmailContent } from './emailContentRecords.ts'
import { renderEmail } from './emailPreview.ts'
import { sendMail, withEmail, withEmailAsAdmin, type PracticeEmail } from './emailRecords.ts'

/**
 * Goes out with the template list, keyed by the values of sends_as, so a new kind of template
 * needs its list of field names here too.
 */
const FIELDS = {
  regular: BLOCK_FIELDS,
  secure: ['first_name', 'practice_name', 'clinician_name', 'your_name'],
}
/** Where the browser finds the library's pictures, which the development shell fetches from here. */
const PICTURES = resolveKivoConfig({}).picturesUrl
/**
 * The path has to match the public picture route below, because the addresses made here lead back
 * to it.
 */
export const pictureUrl = (id: string) => `${PICTURES}/email-pictures/${id}`

/**
 * Maps a MIME type to the error code of its 415 answer. A type without an entry, such as
 * image/png, gives undefined, and the upload goes on.
 */
const REFUSED_TYPES = { 'image/gif': 'image_type_gif', 'image/svg+xml': 'image_type_svg' } as Partial<
  Record<string, string>
>

type ContentHandler = (
  request: Request,
  content: EmailContent,
  caller: Caller,
  email: PracticeEmail,
) => Answer | Promise<Answer>

/** The templates, pictures and automatic e-mails of a practice, and previews and tests of them. */
export function emailContentRoutes(world: World): Routes {
  /** Answers 404 until the practice has an address to send from. */
  const within = (guard: typeof withEmail, handler: ContentHandler) =>
    guard(world, (request, email, caller) =>
      email.address
        ? handler(request, emailContentOf(world, caller.practiceId), caller, email)
        : refuse(404, 'EMAIL_NOT_SET_UP'),
    )

  /** The words that a template is given, or null where the service refuses them. */
  function wordsIn(body: Record<string, unknown>): Pick<EmailTemplate, 'subject' | 'spec' | 'secure'> | null {
    // Either spec or secure comes back filled and the other is null. PATCH assigns the result over
    // the stored template, so switching one from regular to secure also clears its old subject and
    // blocks.
    if (body.sends_as === 'secure') {
      const secure = SecureContentSchema.safeParse(body.secure).data
      return secure ? { subject: null, spec: null, secure } : null
    }
    const spec = BlockSpecSchema.safeParse(body.spec).data
    return spec ? { subject: textOf(body.subject), spec, secure: null } : null
  }

  function rendered(practiceId: string, body: Record<string, unknown>) {
    const practice = world.records.practices.find(({ id }) => id === practiceId)?.displayName ?? ''
    const words = wordsIn(body)
    // When wordsIn gives null, both parses come out undefined and the function returns null.
    // Otherwise the kind that is null in words drops out, and the other decides what is rendered.
    const spec = BlockSpecSchema.safeParse(words?.spec).data
    const secure = SecureContentSchema.safeParse(words?.secure).data
    const content = spec ? { spec, subject: words?.subject ?? '' } : secure && { secure }
    // A secure message has no style to take a colour from, so it falls back to the default brand
    // colour.
    const color = spec?.style.button_color ?? DEFAULT_BRAND_COLOR
    return content
      ? renderEmail(content, { practice, color, emptyFields: textsIn(body.empty_fields), pictureUrl })
      : null
  }

  const UNREADABLE = () => refuse(422, 'template_invalid', {}, 'This email can’t be read.')

  return {
    'GET /email/templates': within(withEmail, (_request, { templates }) => ok({ templates, fields: FIELDS })),
    'POST /email/templates': within(withEmailAsAdmin, ({ body }, { templates }) => {
      const given = recordOf(body)
      const words = wordsIn(given)
      if (!words) return UNREADABLE()
      const template: EmailTemplate = {
        id: randomUUID(),
        name: textOf(given.name),
        sends_as: given.sends_as === 'secure' ? 'secure' : 'regular',
        secure_only: false,
        ...words,
        origin: 'practice',
        used_in: [],
        edited: false,
        version: 1,
        archived: false,
        updated_at: timestamp(world),
      }
      templates.push(template)
      return { status: 201, body: { template } }
    }),
    'PATCH /email/templates/:id': within(withEmailAsAdmin, ({ params, body }, { templates }) => {
      const given = recordOf(body)
      const template = templates.find(({ id }) => id === params.id)
      if (!template) return refuse(404, 'template_not_found')
      // Two people who both loaded version 3 can't overwrite each other: the first save makes it
      // 4, and the second, still sending 3, gets 409. A body without a version is refused as well.
      if (given.version !== template.version) return refuse(409, 'template_changed')
      // The starter forms_reminder has an entry in used_in, so archiving it ends here, and the
      // answer says where it is used.
      if (given.archived === true && template.used_in.length > 0) {
        return refuse(409, 'template_in_use', { used_in: template.used_in })
      }
      if (template.secure_only && given.sends_as === 'regular') return refuse(422, 'template_secure_only')
      // Archiving needs no words in the body and leaves the stored ones alone. Any other change is
      // a full edit, so the name and all the words have to be sent.
      if (given.archived === true) template.archived = true
      else {
        const words = wordsIn(given)
        if (!words) return UNREADABLE()
        const sends_as = given.sends_as === 'secure' ? 'secure' : 'regular'
        // Reached only after the words were read, so a refused edit leaves the template and its
        // version as they were.
        Object.assign(template, words, { name: textOf(given.name), sends_as, edited: true })
      }
      // Archiving raises the version too, so an editor still open on the earlier one gets 409 when
      // it saves.
      template.version += 1
      template.updated_at = timestamp(world)
      return ok({ template })
    }),
    'POST /email/templates/preview': within(withEmail, ({ body }, _content, { practiceId }) => {
      const preview = rendered(practiceId, recordOf(body))
      return preview ? ok(preview) : UNREADABLE()
    }),
    'POST /email/templates/:id/test': within(withEmail, ({ params }, { templates }, { practiceId, person }) => {
      const template = templates.find(({ id }) => id === params.id)
      // A stored template has the keys that wordsIn reads from a request body, so it can take the
      // same path as a preview. An unknown id and a template that can't be rendered both end in
      // the 404 below.
      const made = template && rendered(practiceId, { ...template })
      if (!made) return refuse(404, 'template_not_found')
      // Goes to the signed-in person's own address. A secure template has no subject, so its name
      // is used.
      sendMail(world, practiceId, { to: person.email, subject: template.subject ?? template.name, text: made.text })
      return { status: 202 }
    }),

    'GET /email/images': within(withEmail, (_request, { images }) =>
      ok({ images: images.map(({ base64: _bytes, ...image }) => ({ ...image, url: pictureUrl(image.id) })) }),
    ),
    'POST /email/images': within(withEmailAsAdmin, async ({ bytes, headers }, _content, { practiceId }) => {
      // Response parses the multipart body. It needs the request's own Content-Type, because the
      // boundary that separates the parts is written there.
      const form = await new Response(new Uint8Array(bytes), {
        headers: { 'Content-Type': headers['content-type'] ?? '' },
      }).formData()
      const file = form.get('file')
      // A missing field comes back as null and a plain text field as a string; only an uploaded
      // file gets past this.
      if (!file || typeof file === 'string') return refuse(400, 'upload_invalid')
      const refused = REFUSED_TYPES[file.type]
      if (refused) return refuse(415, refused)
      const image = addEmailImage(world, practiceId, file.type, Buffer.from(await file.arrayBuffer()))
      return ok({ image: { ...image, base64: undefined, url: pictureUrl(image.id) } })
    }),
    'DELETE /email/images/:id': within(withEmailAsAdmin, ({ params }, content) => {
      // If three pictures are still three after the filter, no id matched and the answer is 404;
      // if two are left, one was deleted.
      const left = content.images.filter(({ id }) => id !== params.id)
      if (left.length === content.images.length) return refuse(404, 'NOT_FOUND')
      content.images = left
      return { status: 204 }
    }),
    // Public, as pictures in e-mails are.
    'GET /email-pictures/:id': ({ params }) => {
      // Nobody is signed in here to tell the practice. Ids are hashes of the bytes, so when two
      // practices hold the same picture, either row has the right data.
      const image = world.records.practices
        .flatMap(({ id }) => emailContentOf(world, id).images)
        .find(({ id }) => id === params.id)
      return image
        ? { status: 200, body: Buffer.from(image.base64, 'base64'), headers: { 'Content-Type': image.type } }
        : { status: 404 }
    },

    'GET /email/automations': within(withEmailAsAdmin, (_request, { builtins }, { practiceId }) => {
      // The journey's switch is kept in its own settings, so the answer takes on from there, in a
      // copy that leaves the stored entry alone.
      const { enabled: on } = journeySettings(world, practiceId)
      return ok({ builtins: builtins.map((one) => (one.key === 'client_journey' ? { ...one, on } : one)) })
    }),
    'PUT /email/automations': within(withEmailAsAdmin, ({ body }, { builtins }, { practiceId }) => {
      const { key, ...change } = recordOf(body)
      const builtin = builtins.find((one) => one.key === key)
      if (!builtin) return refuse(422, 'UNKNOWN_AUTOMATION')
      if (key === 'client_journey') {
        const journey = journeySettings(world, practiceId)
        // Turning the journey on needs a booking page, turning it off doesn't. The check stands
        // before the assignments, so a refusal changes nothing.
        if (change.enabled && !journey.booking_form_id)
          return refuse(409, 'BOOKING_PAGE_REQUIRED', {}, 'Pick the booking page to send, then turn it on.')
        journey.enabled = change.enabled === true
      }
      // Merges the top level only: settings that the body leaves out stay, but a nested value such
      // as channels is replaced whole.
      Object.assign(builtin.settings, change)
      // Until a change has sent enabled, the automation keeps the on value it was made with.
      builtin.on = builtin.settings.enabled ?? builtin.on
      // With { sms: true } only sms changes and email keeps its value. If no channels were ever
      // sent, the source is undefined and Object.assign does nothing.
      Object.assign(builtin.channels, builtin.settings.channels)
      if (builtin.settings.hours_before) builtin.timing.hours_before = builtin.settings.hours_before
      return ok({ builtin })
    }),
  }
}
