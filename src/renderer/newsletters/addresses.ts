import { RECORD_ID } from '#shared/values/read.ts'

// The addresses of the newsletter pages, and how they are read back.

export const NEWSLETTERS_PATH = '/forms/newsletters'
export const LISTS_PATH = `${NEWSLETTERS_PATH}/lists`

function withQuery(path: string, listIds: readonly string[], designId?: string): string {
  const query = new URLSearchParams(listIds.map((id) => ['list', id]))
  if (designId) query.set('design', designId)
  return query.size > 0 ? `${path}?${query.toString()}` : path
}

export const listPath = (listId: string): string => `${LISTS_PATH}/${encodeURIComponent(listId)}`
/** Where a newsletter to these lists begins. */
export const newNewsletterPath = (listIds: readonly string[] = [], designId?: string): string =>
  withQuery(`${NEWSLETTERS_PATH}/new`, listIds, designId)
export const importPathFor = (listIds: readonly string[]): string => withQuery(`${NEWSLETTERS_PATH}/import`, listIds)
export const draftPath = (id: string): string => `${NEWSLETTERS_PATH}/drafts/${encodeURIComponent(id)}`

export interface NewslettersView {
  tab: 'newsletters' | 'lists'
  /** Without one, the list of newsletters. */
  view?: 'new' | 'import' | 'draft'
  /** The address below the lists. */
  listSub?: string
  /** The lists that a new newsletter goes to. */
  preselect: string[]
  design?: string
  draft?: string
  focusImages?: boolean
  /** The newsletter that was just scheduled. */
  scheduled?: string
}

/** The query may stand in `subPath` or come apart. */
export function newslettersView(subPath = '', search = ''): NewslettersView {
  const [path = '', inner] = subPath.split('?')
  const query = new URLSearchParams(inner || search)
  const preselect = query.getAll('list').filter((id) => id.length > 0 && id.length <= 200)
  const idOf = (key: 'design' | 'scheduled') => {
    const id = query.get(key) ?? ''
    return RECORD_ID.test(id) ? { [key]: id } : {}
  }
  const [first, second = '', ...rest] = path.split('/').filter(Boolean)
  const count = path.split('/').filter(Boolean).length

  if (first === 'lists') {
    const listSub = [second, ...rest].filter(Boolean).join('/')
    return { tab: 'lists', preselect: [], ...(listSub && { listSub }) }
  }
  if (first === 'new') return { tab: 'newsletters', view: 'new', preselect, ...idOf('design') }
  if (first === 'import' && count === 1) return { tab: 'newsletters', view: 'import', preselect }
  if (first === 'drafts' && RECORD_ID.test(second)) {
    const draft: NewslettersView = { tab: 'newsletters', draft: second, preselect: [] }
    if (count === 2) return { ...draft, view: 'draft', focusImages: query.get('focus') === 'images' }
  }
  return { tab: 'newsletters', preselect: [], ...idOf('scheduled') }
}
