// What stands between the questions. Nothing refers to these elements, so `withContentIds` numbers them.
import type { ElementOf, FormElement } from '#shared/formspec/formSpec.ts'

/**
 * Marks an id as still open. withContentIds() fills in only these, so an element with an id of its
 * own keeps it.
 */
const TO_BE_NUMBERED = ''
const id = TO_BE_NUMBERED

/**
 * Level 3 puts it below the form's title, which has level 2.
 */
export const heading = (text: string): ElementOf<'heading'> => ({ id, type: 'heading', text, level: 3 })
export const subheading = (text: string): ElementOf<'heading'> => ({ id, type: 'heading', text, level: 4 })
export const paragraph = (text: string): ElementOf<'paragraph'> => ({ id, type: 'paragraph', text })
export const richText = (html: string): ElementOf<'html_sanitized'> => ({ id, type: 'html_sanitized', html })
export const divider = (): ElementOf<'divider'> => ({ id, type: 'divider' })
export const note = (variant: ElementOf<'callout'>['variant'], text: string): ElementOf<'callout'> => ({
  id,
  type: 'callout',
  variant,
  text,
})

/**
 * Items are joined in unescaped: they may carry markup, and a literal less-than sign has to be
 * written as an entity.
 */
export const bulletList = (...items: string[]): string => `<ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>`

/** "heading_1", "heading_2" and so on, by type. */
export function withContentIds(elements: readonly FormElement[]): FormElement[] {
  // Counted by type, so a heading, a paragraph and a subheading become heading_1, paragraph_1 and
  // heading_2.
  const counts = new Map<string, number>()
  return elements.map((element) => {
    if (element.id !== TO_BE_NUMBERED) return element
    const count = (counts.get(element.type) ?? 0) + 1
    counts.set(element.type, count)
    return { ...element, id: `${element.type}_${count}` }
  })
}
