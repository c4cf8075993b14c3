/**
 * Gives the shapes of the data for creating, changing, previewing, drafting and publishing a form,
 * and for changing a packet. It holds types only, so nothing here checks a value at run time.
 */
type FormMode = 'contact' | 'secure_intake'

interface FormSpecs {
  form_spec: object
  theme_spec: object
}

/**
 * The two variants share no tag, so they are told apart by the presence of `templateId`. Without
 * it, the specs, name, mode and template must all be given.
 */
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
}

export interface FormDraft extends FormToPublish {
  saved_at: number
}

export interface PacketItem {
  form_id: string
  required: boolean
  order_index: number
  title_override?: string | null
  description_override?: string | null
}

export interface PacketPatch {
  name?: string
  description?: string | null
  items?: PacketItem[]
  enabled?: boolean
}
