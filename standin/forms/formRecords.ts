/*
 * Keeps the forms and previews of a world and works out what a client may see of them. Forms live
 * in one shared list that other modules search and change in place. The public view of a form is
 * put together on each request from its record, its practice, the current inbox keys and the
 * automations, and is null while the form can't be filled in. Routes about a single form go
 * through a wrapper that checks practice and role and stamps changes.
 */
import { randomUUID } from 'node:crypto'

import type { FormConfig, FormMode } from '#shared/forms/forms.ts'
import { buildDefaultTheme } from '#shared/formspec/formDefaults.ts'
import { flows } from '#standin/automations/flows.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { isAdmin } from '#standin/lines.ts'
import { refuse, type Answer, type Handler, type Request } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

/**
 * The stored record, which holds more than browsers get: publishedForm picks fields for clients,
 * and the form list reshapes the rest for members.
 */
export interface HostedForm {
  form_id: string
  practiceId: string
  name: string
  form_slug: string
  mode: FormMode
  public_title: string | null
  public_description: string | null
  is_enabled: boolean
  hosted_page_enabled: boolean
  embed_enabled: boolean
  show_practice_branding: boolean
  show_hipaa_badge: boolean
  show_hosted_header: boolean
  hosted_header_text: string | null
  new_client_inquiry: boolean
  template_kind: string
  template_id: string
  template_version: number
  updated_at: string
  /** Null until the form is first published. */
  config: FormConfig | null
  /** Null sends to everyone who has an inbox. */
  recipientIds: string[] | null
  notifyEmails: string[]
  origins: string[]
  /**
   * Null means the form can't be opened through its embed address, even when embed_enabled is
   * true.
   */
  embedKey: string | null
}

export interface Preview {
  title: string
  description: string | null
  form_spec: unknown
  theme_spec: unknown
}

/**
 * Callers push to and splice this list directly, so it has to be the stored list and not a copy.
 */
export const hostedForms = (world: World) => world.feature<HostedForm[]>('forms', () => [])
export const previews = (world: World) => world.feature<Record<string, Preview>>('formPreviews', () => ({}))
export const previewOf = (world: World, id: string): Preview | null => previews(world)[id] ?? null

export function createForm(
  world: World,
  given: Pick<HostedForm, 'practiceId' | 'name' | 'form_slug'> & Partial<HostedForm>,
) {
  // The given values are spread last and win over the defaults, and a key that is present with the
  // value undefined replaces its default too.
  const form: HostedForm = {
    form_id: `form_${randomUUID()}`,
    mode: 'secure_intake',
    public_title: null,
    public_description: null,
    is_enabled: false,
    hosted_page_enabled: true,
    embed_enabled: true,
    show_practice_branding: true,
    show_hipaa_badge: true,
    show_hosted_header: true,
    hosted_header_text: null,
    new_client_inquiry: false,
    template_kind: 'standard',
    template_id: 'blank',
    template_version: 1,
    updated_at: timestamp(world),
    config: null,
    recipientIds: null,
    notifyEmails: [],
    origins: [],
    embedKey: null,
    ...given,
  }
  // Slugs aren't compared here. Callers must keep them unique within a practice, since a lookup by
  // slug stops at the first match.
  hostedForms(world).push(form)
  return form
}

interface FormToAdd extends Partial<HostedForm> {
  name: string
  form_spec: unknown
  theme_spec?: unknown
}

/** A published, live form that goes to everyone. */
export function addForm(
  world: World,
  practiceId: string,
  { form_spec, theme_spec = buildDefaultTheme(), ...form }: FormToAdd,
) {
  // "New Client Intake" gets the slug "new-client-intake". The remaining fields are spread last,
  // so a given slug or config replaces the one made here.
  return createForm(world, {
    practiceId,
    form_slug: form.name.toLowerCase().replace(/[^a-z0-9]+/g, '-'),
    is_enabled: true,
    config: {
      form_spec,
      theme_spec,
      source_template_kind: 'standard',
      source_template_id: 'blank',
      source_template_version: 1,
      config_version: 1,
    },
    ...form,
  })
}

/** The current inbox key of every member who has one. */
export const inboxKeysOf = (world: World, practiceId: string) =>
  world.records.memberships
    .filter((one) => one.practiceId === practiceId)
    .flatMap(({ sub }) => {
      // A member's sub serves as the key's id, which is why recipientIds can be matched against
      // it. Members without a current key drop out, as nothing could be sealed for them.
      const key = currentVersion(keyOf(world, { scope_type: 'inbox', scope_id: sub }))
      return key ? [{ recipient_key_id: sub, ...key }] : []
    })

export const recipientsOf = (world: World, { practiceId, recipientIds }: HostedForm) =>
  inboxKeysOf(world, practiceId).filter(({ recipient_key_id }) => recipientIds?.includes(recipient_key_id) ?? true)

export const practiceOf = (world: World, practiceId: string) =>
  world.records.practices.find(({ id }) => id === practiceId)

/** What the client's page needs to draw a live form and to seal its answers. */
export function publishedForm(world: World, formId: string) {
  const form = hostedForms(world).find((one) => one.form_id === formId)
  const practice = form && practiceOf(world, form.practiceId)
  // Disabled, without a configuration and without a practice all look the same to callers, which
  // must handle null.
  if (!form?.is_enabled || !form.config || !practice) return null
  // Built anew for each call, so a new inbox key, a changed recipient or a switched-off automation
  // counts from the next request.
  return {
    form_id: formId,
    practiceId: practice.id,
    practice_slug: practice.slug,
    practice_name: practice.displayName,
    title: form.public_title ?? form.name,
    /** What the practice reads above a submission, also when clients see no title. */
    submissionTitle: form.public_title || form.name,
    description: form.public_description,
    mode: form.mode,
    show_practice_branding: form.show_practice_branding,
    show_hipaa_badge: form.show_hipaa_badge,
    show_hosted_header: form.show_hosted_header,
    hosted_header_text: form.hosted_header_text,
    form_spec: form.config.form_spec,
    theme_spec: form.config.theme_spec,
    recipients: recipientsOf(world, form),
    follows_up:
      form.new_client_inquiry ||
      flows(world).some(({ enabled, trigger_form_id }) => enabled && trigger_form_id === formId),
  }
}

export function publishedFormAt(world: World, practiceSlug: string, formSlug: string) {
  // Two practices may use the same form slug, so the practice's slug has to match as well.
  const form = hostedForms(world).find(
    (one) => one.form_slug === formSlug && practiceOf(world, one.practiceId)?.slug === practiceSlug,
  )
  // This switch closes the address by slug only: an embedded form is found by its id and doesn't
  // pass here.
  return form?.hosted_page_enabled ? publishedForm(world, form.form_id) : null
}

/** A route about one form of the caller's practice. Every member reads; only admins change. */
export const ofForm = (world: World, handler: (form: HostedForm, request: Request) => Answer): Handler =>
  signedIn(world, (request, caller) => {
    // A form of another practice is treated as not found, so its existence isn't revealed.
    const form = hostedForms(world).find(
      (one) => one.form_id === request.params.id && one.practiceId === caller.practiceId,
    )
    if (!form) return refuse(404, 'FORM_NOT_FOUND')
    // Reading ends here, before the admin check and without touching updated_at.
    if (request.method === 'GET') return handler(form, request)
    if (!isAdmin(world, caller)) return refuse(403, 'FORBIDDEN')
    const answer = handler(form, request)
    // A refused change keeps the old time. The status is read at once, so the handler must return
    // its answer directly and not a promise.
    if (answer.status < 400) form.updated_at = timestamp(world)
    return answer
  })
