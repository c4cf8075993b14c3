import { isRecordObject, listOf, numberOrNull, recordOf } from '#shared/values/read.ts'

/** A deep copy of a spec as the service accepts it. Drafts and the builder's copy keep their older shapes. */
export function specForService<Spec extends object>(spec: Spec): Spec {
  const copy = structuredClone(spec)
  const { layout, elements } = recordOf(copy)
  const { grid } = recordOf(layout)
  if (isRecordObject(grid)) {
    const gap = (side: string) => numberOrNull(recordOf(grid.gaps)[side]) ?? numberOrNull(grid.gap) ?? 12
    grid.gaps = { row: gap('row'), column: gap('column') }
  }
  for (const element of listOf(elements).filter(isRecordObject)) {
    if (element.type !== 'radio' && element.type !== 'checkbox_group') continue
    if (typeof element.format === 'string') {
      element.options_layout ??= element.format === 'inline' ? 'horizontal' : 'vertical'
      delete element.format
    }
    if (element.type === 'checkbox_group' && element.selection === 'multiple') element.selection = 'multi'
  }
  return copy
}
