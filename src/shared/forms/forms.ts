export type FormMode = 'contact' | 'secure_intake'

/** One hosted form of the practice. */
export interface FormRow {
  form_id: string
  name: string
  public_title: string | null
  public_description: string | null
  mode: FormMode
  is_enabled: boolean
  form_slug: string | null
  /** Null while the hosted page is off. */
  hosted_url: string | null
  hosted_page_enabled: boolean
  embed_enabled: boolean
  show_practice_branding: boolean
  show_hipaa_badge: boolean
  show_hosted_header: boolean
  hosted_header_text: string | null
  allowed_origins: string[]
  recipient_mode: 'all' | 'selected'
  recipients: { id: string; name: string | null; email: string | null; active: boolean }[]
  recipient_problems: number
  notify_emails: string[]
  submissions_this_month: number | null
  packet_count: number
  embed_key_active: boolean
  source: string | null
  template_kind: 'standard' | 'custom' | null
  template_id: string | null
  template_version: number | null
  updated_at: string | null
  new_client_inquiry: boolean | null
}

export interface FormList {
  forms: FormRow[]
  practice_slug: string | null
}

/** A form's published configuration. The specs are unchecked, as the service sent them. */
export interface FormConfig {
  form_spec: unknown
  theme_spec: unknown
  source_template_kind: 'standard' | 'custom'
  source_template_id: string
  source_template_version: number
  config_version: number | null
}

/** A team member who has a forms inbox and so can receive submissions. */
export interface InboxPerson {
  id: string
  name: string | null
  email: string | null
  is_me: boolean
}

export interface UploadedPdf {
  blob_id: string
  url: string
  file_name: string
  size_bytes: number
}

export interface EmbedCode {
  script_snippet: string
  iframe_snippet?: string
}

export interface PracticeWebsite {
  domain_id: string
  domain: string
  is_primary: boolean
}

interface FormSpecs {
  form_spec: object
  theme_spec: object
}

export type NewForm =
  | { templateId: string; practiceName?: string }
  | (FormSpecs & {
      name: string
      mode: FormMode
      template: { kind: 'standard' | 'custom'; id: string; version: number }
    })

export interface FormPatch {
  name?: string
  public_title?: string
  public_description?: string
  mode?: FormMode
  hosted_page_enabled?: boolean
  embed_enabled?: boolean
  show_practice_branding?: boolean
  show_hipaa_badge?: boolean
  show_hosted_header?: boolean
  hosted_header_text?: string | null
  form_slug?: string
  new_client_inquiry?: boolean
}

export interface FormToPreview extends FormSpecs {
  title: string
  description: string
}

export interface FormToPublish extends FormSpecs {
  name: string
  public_title: string
  public_description: string
  /**
   * The published version that the edits began from, 0 if there was none. Publishing over another one is refused with
   * "NEWER_VERSION"; without this it isn't checked.
   */
  config_version?: number | undefined
}

export interface FormDraft extends FormToPublish {
  saved_at: number
}
