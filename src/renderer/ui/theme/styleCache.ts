import { createCache } from '@ant-design/cssinjs'

/**
 * The framework leaves a component's style sheet in the document but forgets it when the last such component unmounts,
 * so every page and dialog would generate its sheets again on opening. This cache keeps them. Their colours are
 * variables, which are still dropped with their theme.
 */
export const styleCache = createCache()

const update = styleCache.opUpdate.bind(styleCache)
styleCache.opUpdate = (key, next) =>
  update(key, (entry) => next(entry) ?? (entry && key.startsWith('style%') ? [0, entry[1]] : null))
