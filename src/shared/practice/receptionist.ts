// What the AI receptionist of a line says, knows and may do. The service keeps these records and does the talking.

import { idOf, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/** The longest greeting with which the AI answers a call. */
export const AI_GREETING_MAX = 300

/** A link that the AI can text to a caller. */
export interface LinkAction {
  id: string
  type: string
  name: string
  url: string
  /** When to send it. */
  description: string
  enabled: boolean
}

export interface TeamContact {
  department: string
  /** When to route there. */
  description: string
  emails: string[]
}

/** What the line-only build's receptionist knows of the practice. */
export interface LineKnowledge extends Record<string, unknown> {
  practice_name: string
  /** Such as "Mon, Tue 09:00–17:00". */
  hours: string
  services: string[]
  insurance_accepted: string[]
  custom_info: string
}

export interface TransferTarget {
  id: string
  kind: 'person' | 'line'
  user_id?: string
  line_id?: string
  /** When to transfer to this target. */
  when: string
}

export interface TransferSettings {
  enabled: boolean
  /** Missing counts as true. */
  show_caller_number?: boolean
  targets: TransferTarget[]
}

/**
 * The receptionist's settings for one line. They are saved whole, so a save carries every field that was loaded,
 * unknown ones too.
 */
export interface AiAssistantConfig extends Record<string, unknown> {
  /** A stored false sends calls to voicemail, whatever the line's rule says. */
  enabled?: boolean
  voice?: string
  /** Empty for the default greeting. */
  greeting?: string
  let_finish_greeting?: boolean
  booking_enabled?: boolean
  links_enabled?: boolean
  actions?: LinkAction[]
  callbacks_enabled?: boolean
  /** Where requests for a callback go. */
  team_contacts?: TeamContact[]
  transfer?: TransferSettings
  /** The limit that the practice build sets. */
  max_call_minutes?: number
  /** The limit that the line-only build sets. */
  max_call_duration_s?: number
  system_prompt?: string
  language?: string
  practice_type?: string | null
  knowledge_base?: Partial<LineKnowledge>
  crisis_keywords?: string[]
  /** The provider's assistant that was made from this record. Null has it made anew on the next call. */
  telnyx_assistant_id?: string | null
}

/** Why calls that are routed to a line's receptionist go to voicemail. Null while it answers them. */
export function aiSilence(config: unknown): 'missing' | 'off' | null {
  const { enabled, system_prompt, knowledge_base } = recordOf(config)
  if (!system_prompt && !knowledge_base) return 'missing'
  return enabled === false ? 'off' : null
}

/** One answer kept for one line. */
export interface LineFaq {
  id: string
  question: string
  answer: string
  category?: string
}

/** The answers in what the service has learned for a line. */
export const lineFaqsOf = (learned: unknown): LineFaq[] =>
  listOf(recordOf(learned).faqs).flatMap((one) => {
    const { id, question, answer, category } = recordOf(one)
    const known = idOf(id)
    const kind = textOrNull(category)
    return known
      ? { id: known, question: textOf(question), answer: textOf(answer), ...(kind && { category: kind }) }
      : []
  })

export interface AiTransferOptions {
  people: { user_id: string; name: string; role: string; has_mobile: boolean }[]
  lines: { line_id: string; name: string; members: string[] }[]
}

export interface PracticeAnswer {
  question: string
  answer: string
  /** Offered to website visitors as a question to tap. */
  suggest?: true
}

export interface HelpVideo {
  id?: string
  title: string
  url: string
  about: string
}

/** What every receptionist and the website chat know of the practice. A save names only the fields that it changes. */
export interface PracticeKnowledge extends Record<string, unknown> {
  services?: string[]
  insurance_accepted?: string[]
  custom_info?: string
  faqs?: PracticeAnswer[]
  help_videos?: HelpVideo[]
  system_prompt?: string
  practice_name?: string
  address?: string
  phone?: string
  website?: string
  hours?: string
  therapist_bios?: { name: string; title: string; specialties: string[] }[]
}

/** What the AI takes from the practice's settings, where it is changed. */
export interface KnowledgeFromSettings {
  practice_name?: string
  phone?: string
  hours?: string
  address?: string
  business_address?: string
  business_address_parts?: {
    street?: string
    line2?: string
    city?: string
    state?: string
    postal_code?: string
    zip?: string
  }
}

export interface KnowledgeAnswer {
  data: PracticeKnowledge
  from_settings: KnowledgeFromSettings | null
}
