import { createCache } from '@ant-design/cssinjs'

/**
 * When the last component of a kind unmounts, the framework forgets its style sheet and takes the one with its variables
 * out of the document. Every page and dialog would then generate its sheets again on opening, and the browser would match
 * all rules anew. This cache keeps both, by counting one component of each kind more than there are.
 */
export const styleCache = createCache()

const update = styleCache.opUpdate.bind(styleCache)
/** The entry that holds the variables of each kind of component. They belong to one theme, which the key names last. */
const variables = new Map<string, string>()

styleCache.opUpdate = (key, next) =>
  update(key, (entry) => {
    const changed = next(entry)
    if (entry || !changed || !/^(style|cssVar)%/.test(key)) return changed
    if (key.startsWith('cssVar%')) replaceVariables(key)
    const [count, sheet] = changed
    return [count + 1, sheet]
  })

/** Of two themes, the one whose sheet comes later in the document would win, whichever is chosen. */
function replaceVariables(key: string): void {
  const kind = key.slice(0, key.lastIndexOf('%'))
  const former = variables.get(kind)
  variables.set(kind, key)
  const held = former === undefined ? null : styleCache.opGet(former)
  if (former === undefined || !held) return
  const [count, sheet] = held
  // While such components are still mounted, the framework removes their sheet itself.
  update(former, () => (count > 1 ? [count - 1, sheet] : null))
  if (count === 1) document.querySelector(`style[data-css-hash="${(sheet as string[])[2]}"]`)?.remove()
}
