import type { EmailBlock } from '#shared/email/email.ts'

/** How a design's line about clients of public insurers begins. The service's designs have it word for word. */
export const EXCLUSION_OPENING = 'This offer isn’t for people on Medicare or Medicaid.'

/** The format has no mark for the line, and looking for single words would lock a practice's own text. */
export const isExclusionLine = (block: EmailBlock): boolean =>
  block.type === 'text' &&
  block.text
    .map((run) => (run.t === 'field' ? run.fallback : run.value))
    .join('')
    .trimStart()
    .startsWith(EXCLUSION_OPENING)
