/*
 * Loads the saved templates under one query key and settles questions about their names. Comparing
 * and numbering both go through the same cleaning and lower-casing.
 */
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import type { NewsletterTemplate } from '#shared/newsletters/newsletters.ts'
import { cleanTemplateName, TEMPLATE_NAME_MAX } from '#shared/newsletters/templateName.ts'

const KEY = ['newsletters', 'templates'] as const

/** The practice's saved templates, which every owner and admin sees. */
export const useTemplates = (): Load<NewsletterTemplate[]> =>
  useLoad({
    key: KEY,
    load: async () => {
      const answer = await window.kivo.newsletters.templates()
      // Throwing turns a refused answer into a failed load instead of an empty list.
      if (!answer.ok) throw new Error(answer.error)
      return answer.templates
    },
  })

export const reloadTemplates = (): Promise<void> => reloadQueries(KEY)

/**
 * Both sides of a comparison pass through here, so "MONTHLY news" clashes with "Monthly news".
 */
const folded = (name: string) => cleanTemplateName(name).toLowerCase()

/** A template of that name, however it is written, besides the one with the given id. */
export const templateNameClash = (
  templates: readonly NewsletterTemplate[],
  name: string,
  except?: string,
): NewsletterTemplate | undefined => templates.find((one) => one.id !== except && folded(one.name) === folded(name))

/**
 * Cuts by code points, so a surrogate pair is never halved.
 */
const cut = (text: string, length: number) => Array.from(text).slice(0, length).join('')

/** "Monthly news 2" */
export function keepBothName(templates: readonly NewsletterTemplate[], name: string): string {
  const base = cleanTemplateName(name)
  for (let n = 2; n < 1000; n++) {
    const suffix = ` ${n}`
    // Room for the suffix is taken from the base, so the number always survives the cut. With
    // "Monthly news" and "Monthly news 2" both taken, n = 2 clashes and n = 3 gives "Monthly news
    // 3".
    const candidate = cut(base, TEMPLATE_NAME_MAX - suffix.length).trimEnd() + suffix
    if (!templateNameClash(templates, candidate)) return candidate
  }
  return cut(`${base} copy`, TEMPLATE_NAME_MAX)
}
