import type { AiAssistantConfig, LineKnowledge } from '#shared/practice/receptionist.ts'
import { textOf, textsIn } from '#shared/values/read.ts'

/** What each tab of the dialog edits. */
export interface TabProps {
  record: AiAssistantConfig
  change: (fields: AiAssistantConfig) => void
}

/** What a line's record knows of the practice, with its unknown fields. */
export function knowledgeOf({ knowledge_base: stored = {} }: AiAssistantConfig): LineKnowledge {
  return {
    therapist_bios: [],
    ...stored,
    practice_name: textOf(stored.practice_name),
    hours: textOf(stored.hours),
    services: textsIn(stored.services),
    insurance_accepted: textsIn(stored.insurance_accepted),
    custom_info: textOf(stored.custom_info),
  }
}
