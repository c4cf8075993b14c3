/*
 * Turns loosely typed answers of the forms service, and drafts read back from the file, into the
 * typed records that the rest of the code works with. Values start as unknown and pass through
 * small readers that give a fallback or null, so one odd field changes one value instead of
 * failing the whole answer. Records that lack the id needed by later calls are dropped. Nothing is
 * kept between calls, and the link base is handed in by the caller.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { serviceTime } from '#main/core/api/serviceTime.ts'
import type { FormConfig, FormDraft, FormList, FormRow, InboxPerson, PracticeWebsite } from '#shared/forms/forms.ts'
import {
  idOf,
  isRecordObject,
  listOf,
  nonBlankOrNull,
  numberOrNull,
  oneOf,
  recordOf,
  textOf,
  textOr,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

/**
 * Text such as 'true', null or a missing field is neither on nor off here and takes the caller's
 * default.
 */
const flag = (value: unknown, otherwise: boolean) =>
  value === true || value === 1 || value === '1'
    ? true
    : value === false || value === 0 || value === '0'
      ? false
      : otherwise

/** Some answers wrap their record in `data`. */
export const unwrapped = (body: unknown) => recordOf([recordOf(body).data, body].find(isRecordObject))

/**
 * Both slugs are needed for a link. One trailing slash of the base is removed, so that the path
 * doesn't start with two.
 */
function hostedUrlFor(formsUrl: string, practiceSlug: string | null, formSlug: string | null): string | null {
  if (!practiceSlug || !formSlug) return null
  return `${formsUrl.replace(/\/$/, '')}/f/${idInPath(practiceSlug)}/${idInPath(formSlug)}`
}

/**
 * Gives null for a row without an id, which formListFromApi then leaves out.
 */
function normalizeFormRow(value: unknown, formsUrl: string, practiceSlug: string | null): FormRow | null {
  const row = recordOf(value)
  const form_id = nonBlankOrNull(row.form_id) ?? nonBlankOrNull(row.id)
  if (!form_id) return null
  const settings = recordOf(row.settings)
  const hosted_page_enabled = flag(row.hosted_page_enabled, true)
  // Number gives 0 for null and NaN for undefined or text that isn't a number. Neither passes the
  // version >= 1 test below, so template_version ends as null.
  const version = Math.floor(Number(idOf(row.template_version)))
  // Missing flags lean two ways: the form counts as not live, while its page options count as on.
  // An unknown recipient_mode becomes 'selected', so it never reads as everyone. A recipient is
  // active unless is_active is exactly false.
  return {
    form_id,
    name: nonBlankOrNull(row.name) ?? nonBlankOrNull(row.public_title) ?? 'Untitled form',
    public_title: nonBlankOrNull(row.public_title),
    public_description: nonBlankOrNull(row.public_description),
    mode: row.mode === 'secure_intake' ? 'secure_intake' : 'contact',
    is_enabled: flag(row.is_enabled, false),
    form_slug: nonBlankOrNull(row.form_slug),
    hosted_url: hosted_page_enabled
      ? hostedUrlFor(formsUrl, practiceSlug ?? nonBlankOrNull(row.practice_slug), nonBlankOrNull(row.form_slug))
      : null,
    hosted_page_enabled,
    embed_enabled: flag(row.embed_enabled, true),
    show_practice_branding: flag(row.show_practice_branding, true),
    show_hipaa_badge: flag(row.show_hipaa_badge, true),
    show_hosted_header: flag(row.show_hosted_header, true),
    hosted_header_text: nonBlankOrNull(row.hosted_header_text),
    allowed_origins: textsIn(settings.allowed_origins),
    recipient_mode: settings.recipient_mode === 'all' ? 'all' : 'selected',
    recipients: listOf(settings.recipients)
      .map(recordOf)
      .map((one) => ({
        id: idOf(one.recipient_id) ?? '',
        name: nonBlankOrNull(one.display_name),
        email: nonBlankOrNull(one.email),
        active: one.is_active !== false,
      }))
      .filter(({ id }) => id),
    recipient_problems: listOf(settings.recipient_issues).length,
    notify_emails: textsIn(settings.notify_emails),
    submissions_this_month: numberOrNull(row.submissions_this_month),
    packet_count: numberOrNull(row.packet_count) ?? 0,
    embed_key_active: row.embed_key_active === true,
    source: nonBlankOrNull(row.source),
    template_kind: oneOf(['standard', 'custom'], row.template_kind),
    template_id: nonBlankOrNull(row.template_id),
    template_version: version >= 1 ? numberOrNull(version) : null,
    updated_at: serviceTime(row.updated_at),
    new_client_inquiry:
      [row.new_client_inquiry, settings.new_client_inquiry].find((one) => typeof one === 'boolean') ?? null,
  }
}

/** Newest first, without the forms that lines keep for their booking calendars. */
export function formListFromApi(body: unknown, formsUrl: string): FormList {
  // The rows may come under either name, and `data` wins only when it is an array.
  const { data, forms, practice_slug } = recordOf(body)
  // A null row becomes an empty list, which flatMap removes. Duplicating a form and looking for
  // one after a lost answer use this list too, so neither finds a form that is filtered out here.
  const rows = listOf(Array.isArray(data) ? data : forms)
    .flatMap((row) => normalizeFormRow(row, formsUrl, nonBlankOrNull(practice_slug)) ?? [])
    .filter(({ source }) => source !== 'kivo_line')
    .sort((one, other) => textOf(other.updated_at).localeCompare(textOf(one.updated_at)))
  return { forms: rows, practice_slug: nonBlankOrNull(practice_slug) }
}

/**
 * An empty record gives usable defaults: a standard 'blank' template at version 1 and a null
 * config_version. Publishing relies on that for a form without a configuration. form_spec stays
 * unchecked, so callers read it through recordOf.
 */
export function formConfigFromApi(body: unknown): FormConfig {
  const config = unwrapped(body)
  return {
    form_spec: config.form_spec,
    theme_spec: config.theme_spec,
    source_template_kind: config.source_template_kind === 'custom' ? 'custom' : 'standard',
    source_template_id: textOr(config.source_template_id, 'blank'),
    source_template_version: numberOrNull(config.source_template_version) ?? 1,
    config_version: numberOrNull(config.config_version),
  }
}

/**
 * Someone without a text inbox_id is left out, since that id is what a form's recipients are saved
 * by.
 */
export const peopleFromApi = (body: unknown): InboxPerson[] =>
  listOf(recordOf(body).keys)
    .map(recordOf)
    .flatMap(({ inbox_id: id, display_name, email, is_me }) =>
      typeof id === 'string'
        ? [{ id, name: textOrNull(display_name), email: textOrNull(email), is_me: is_me === true }]
        : [],
    )

/**
 * The normalized spelling is preferred. An entry that lacks its id or its name is dropped.
 */
export const websitesFromApi = (body: unknown): PracticeWebsite[] =>
  listOf(unwrapped(body).domains)
    .map(recordOf)
    .map((one) => ({
      domain_id: idOf(one.domain_id) ?? '',
      domain: textOrNull(one.normalized_domain) ?? textOf(one.domain),
      is_primary: one.is_primary === true,
    }))
    .filter(({ domain_id, domain }) => domain_id && domain)

/**
 * Runs both before a draft is saved and after it is read, so fields not named here are lost either
 * way. Without a config_version the key is left out altogether, and publishing then skips its
 * version check.
 */
export function sanitizeDraft(value: unknown): FormDraft | null {
  const draft = recordOf(value)
  if (!isRecordObject(draft.form_spec)) return null
  return {
    form_spec: draft.form_spec,
    theme_spec: recordOf(draft.theme_spec),
    name: textOf(draft.name),
    public_title: textOf(draft.public_title),
    public_description: textOf(draft.public_description),
    saved_at: numberOrNull(draft.saved_at) ?? 0,
    ...(typeof draft.config_version === 'number' && { config_version: draft.config_version }),
  }
}
