/*
 * Serves the practice's side of forms: listing, creating, previewing, configuring, enabling and
 * deleting them, and choosing who receives them. A new form starts disabled and without a
 * configuration, so it needs a valid configuration and a reachable recipient before it can be
 * enabled. Handlers change the shared form records directly, and the client's page reads those
 * same records, so an accepted change to an enabled form is live at once.
 */
import { randomUUID } from 'node:crypto'

import type { FormConfig } from '#shared/forms/forms.ts'
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { validateFormSpec } from '#shared/formspec/formSpecSchema.ts'
import { isRecordObject, recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'
import { nameOf } from '#standin/keyRecords.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

import {
  createForm,
  hostedForms,
  inboxKeysOf,
  ofForm,
  practiceOf,
  previews,
  recipientsOf,
  type HostedForm,
} from './formRecords.ts'
import { bundles } from './packets.ts'
import { keepBlob, submissions } from './submissions.ts'

/**
 * A patch may set these fields and no others; unknown keys are ignored without an error. Enabling,
 * configuration and recipients are left out because their own routes check them first.
 */
const PATCHABLE = `name public_title public_description mode hosted_page_enabled embed_enabled show_practice_branding
  show_hipaa_badge show_hosted_header hosted_header_text form_slug new_client_inquiry`.split(/\s+/)

/** A database gives keys back in an order of its own. */
function withSortedKeys(value: unknown): unknown {
  // Arrays keep their order, since the order of questions matters, while objects inside them are
  // sorted: {b: 1, a: [{d: 2, c: 3}]} becomes {a: [{c: 3, d: 2}], b: 1}.
  if (Array.isArray(value)) return value.map(withSortedKeys)
  if (!isRecordObject(value)) return value
  return Object.fromEntries(
    Object.keys(value)
      .toSorted()
      .map((key) => [key, withSortedKeys(value[key])]),
  )
}

export function hostedFormRoutes(world: World): Routes {
  const personOf = (sub: string) => ({
    display_name: nameOf(world, sub),
    email: world.records.people.find((one) => one.sub === sub)?.email,
  })
  // True only for a member of this practice who has a current inbox key, so it can turn false
  // after a recipient was chosen.
  const hasInbox = (practiceId: string, sub: string) =>
    inboxKeysOf(world, practiceId).some((key) => key.recipient_key_id === sub)
  const formWithSlug = (practiceId: string, slug: unknown) =>
    hostedForms(world).find((one) => one.practiceId === practiceId && one.form_slug === slug)

  // The fields named here are kept out of `row` and returned in another shape; the embed key
  // itself shrinks to a yes or no. A field added to HostedForm reaches the browser unless it is
  // named here too.
  function rowOf({ practiceId, config, recipientIds, notifyEmails, origins, embedKey, ...row }: HostedForm) {
    // The first seven characters are year and month, such as 2025-03, and a submission counts when
    // its created_at starts with them.
    const month = timestamp(world).slice(0, 7)
    // Empty when everyone receives the form: recipient_mode tells that case from an empty
    // selection. Chosen people without an inbox stay listed, and they make up recipient_issues.
    const recipients = (recipientIds ?? []).map((id) => ({
      recipient_id: id,
      ...personOf(id),
      is_active: hasInbox(practiceId, id),
    }))
    return {
      ...row,
      packet_count: bundles(world).filter(({ items }) => items.some(({ form_id }) => form_id === row.form_id)).length,
      question_count: (config?.form_spec as FormSpec | undefined)?.elements?.filter(isQuestion).length ?? 0,
      embed_key_active: embedKey !== null,
      submissions_this_month: submissions(world).filter(
        (one) => one.form_id === row.form_id && one.created_at.startsWith(month),
      ).length,
      settings: {
        allowed_origins: origins,
        recipient_mode: recipientIds ? 'selected' : 'all',
        recipients,
        recipient_issues: recipients.filter(({ is_active }) => !is_active),
        notify_emails: notifyEmails,
      },
    }
  }

  return {
    'GET /forms': signedIn(world, (_request, { practiceId }) =>
      ok({
        data: hostedForms(world)
          .filter((one) => one.practiceId === practiceId)
          .map(rowOf),
        practice_slug: practiceOf(world, practiceId)?.slug,
      }),
    ),
    'POST /forms': adminsOnly(world, ({ body }, { practiceId }) => {
      const { name, form_slug, mode, template_kind, template_id, template_version } = body as HostedForm
      // A name of 200 characters passes and one of 201 is refused.
      if (!name || name.length > 200 || !form_slug) return refuse(422, 'VALIDATION_ERROR')
      // Another practice may already use the slug, as the search stays within the caller's own.
      if (formWithSlug(practiceId, form_slug)) return refuse(409, 'SLUG_CONFLICT')
      const { form_id } = createForm(world, {
        practiceId,
        name,
        form_slug,
        mode,
        template_kind,
        template_id,
        template_version,
      })
      return ok({ data: { form_id } })
    }),
    'POST /forms/preview': signedIn(world, ({ body }) => {
      const { title, description, form_spec, theme_spec } = recordOf(body)
      const id = randomUUID()
      // The draft is stored as given, without the validation that a saved configuration gets, so
      // an unfinished form can be previewed. Each request gets a new id and leaves earlier
      // previews in place.
      previews(world)[id] = { title: textOf(title), description: textOrNull(description), form_spec, theme_spec }
      return ok({ preview_url: `${world.origin()}/preview/${id}` })
    }),
    'PATCH /forms/:id': ofForm(world, (form, { body }) => {
      const patch = recordOf(body)
      // A slug that is missing from the patch or unused finds nothing and falls back to the form
      // itself, so only a slug held by a different form is a conflict. Sending the form's own slug
      // again is fine.
      if ((formWithSlug(form.practiceId, patch.form_slug) ?? form) !== form) return refuse(409, 'SLUG_CONFLICT')
      Object.assign(form, Object.fromEntries(Object.entries(patch).filter(([key]) => PATCHABLE.includes(key))))
      return ok()
    }),
    'DELETE /forms/:id': ofForm(world, (form) => {
      // indexOf finds the form by identity, which works because ofForm passes the stored record
      // itself.
      hostedForms(world).splice(hostedForms(world).indexOf(form), 1)
      return ok()
    }),
    'GET /forms/:id/config': ofForm(world, ({ config }) =>
      config ? ok({ data: config }) : refuse(404, 'CONFIG_NOT_FOUND'),
    ),
    'PUT /forms/:id/config': ofForm(world, (form, { body }) => {
      const config = withSortedKeys(body) as FormConfig
      // A refusal leaves the previous configuration in place, so a live form keeps working after a
      // failed save.
      if (!validateFormSpec(config.form_spec).success || !config.source_template_id)
        return refuse(422, 'VALIDATION_ERROR')
      // The number follows the spread, so a config_version sent by the browser is overwritten. The
      // first save gives 1, the next 2.
      form.config = { ...config, config_version: (form.config?.config_version ?? 0) + 1 }
      return ok()
    }),
    'POST /forms/:id/enable': ofForm(world, (form, { body }) => {
      // Anything but a literal true switches the form off, and switching off needs none of the
      // checks below.
      const enabled = recordOf(body).enabled === true
      if (enabled) {
        if (practiceOf(world, form.practiceId)?.baaStatus !== 'active') return refuse(403, 'BAA_SUSPENDED')
        if (!form.config) return refuse(409, 'CONFIG_ERROR', {}, 'The form has no configuration')
        // This counts people with a current key, so a selection whose members have all lost their
        // inbox is refused just like an empty one.
        if (recipientsOf(world, form).length === 0)
          return refuse(409, 'CONFIG_ERROR', {}, 'Nobody can receive this form yet')
      }
      form.is_enabled = enabled
      return ok()
    }),
    'PUT /forms/:id/recipients': ofForm(world, (form, { body }) => {
      const { recipient_mode, recipient_key_ids } = recordOf(body)
      const ids = textsIn(recipient_key_ids)
      // The ids are checked even when the mode is 'all' and they aren't stored. One unknown id
      // refuses the whole request and leaves the old selection.
      if (!ids.every((id) => hasInbox(form.practiceId, id))) return refuse(422, 'INVALID_RECIPIENT')
      // Null means everyone, also those who get an inbox later. An empty selection passes the
      // check above and is stored as nobody.
      form.recipientIds = recipient_mode === 'all' ? null : ids
      return ok()
    }),
    'PUT /forms/:id/notifications': ofForm(world, (form, { body }) => {
      // The list is replaced as a whole, so addresses missing from the request are removed.
      form.notifyEmails = textsIn(recordOf(body).notify_emails)
      return ok()
    }),
    'GET /inbox-keys/practice': signedIn(world, (_request, { practiceId, person }) =>
      ok({
        keys: inboxKeysOf(world, practiceId).map(({ recipient_key_id: id }) => ({
          inbox_id: id,
          ...personOf(id),
          is_me: id === person.sub,
        })),
      }),
    ),
    'POST /pdf-documents/upload-json': adminsOnly(world, ({ body }, { practiceId }) => {
      const { content_base64, size_bytes } = recordOf(body)
      const bytes = Buffer.from(textOf(content_base64), 'base64')
      // Decoding skips invalid characters, so a damaged or cut-off upload shows up as a different
      // length. The size must arrive as a number: the text "12" doesn't equal 12 here.
      if (bytes.length !== size_bytes) return refuse(422, 'VALIDATION_ERROR')
      return ok(keepBlob(world, practiceId, bytes, 'application/pdf'))
    }),
  }
}
