/*
 * Decides which templates the gallery shows and what number stands on each category button; both
 * use the same match, so cards and counts agree.
 */
import { TEMPLATE_CATEGORIES, type TemplateCategory, type TemplateSummary } from '#shared/forms/formTemplates.ts'
import { searchFor } from '#shared/values/words.ts'

export type CategoryFilter = 'all' | TemplateCategory

type Searched = Pick<TemplateSummary, 'name' | 'description' | 'category'>

/**
 * An unknown key gives an empty label, so the search still has a string to look in.
 */
const categoryLabel = (key: string): string => TEMPLATE_CATEGORIES.find((one) => one.key === key)?.label ?? ''

/**
 * The category's label is searched along with the name and description, so a category's words find
 * its templates.
 */
const matchesQuery = ({ name, description, category }: Searched, query: string): boolean =>
  searchFor(query)([name, description, categoryLabel(category)])

export const filterTemplates = <Template extends Searched>(
  list: readonly Template[],
  { category, query }: { category: CategoryFilter; query: string },
): Template[] =>
  list.filter((template) => (category === 'all' || template.category === category) && matchesQuery(template, query))

/**
 * Categories without a match are still listed with 0. "All" is the number of matches itself: if
 * one screening template matches, screening and "all" are both 1 and the others 0.
 */
export function countByCategory(list: readonly Searched[], query = ''): Record<CategoryFilter, number> {
  const matching = list.filter((template) => matchesQuery(template, query))
  const countOf = (key: TemplateCategory) => matching.filter(({ category }) => category === key).length
  const counts = TEMPLATE_CATEGORIES.map(({ key }) => [key, countOf(key)])
  return { ...(Object.fromEntries(counts) as Record<TemplateCategory, number>), all: matching.length }
}
