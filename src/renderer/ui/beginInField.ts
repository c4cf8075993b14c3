const FIELD = 'input:enabled:not([type="hidden"]), textarea:enabled'
const TYPED_INTO = ':not([type="checkbox"], [type="radio"], [type="file"])'

/**
 * A dialog or drawer whose fields don't ask for the focus gets it on its close or back button, where Enter closes it. It then begins
 * in its first field, or as a whole, where Enter does nothing. Hand it the first focus event inside.
 */
export function beginInField({ target, currentTarget }: Pick<Event, 'target' | 'currentTarget'>): void {
  if (!(target instanceof Element && currentTarget instanceof Element)) return
  if (!target.closest('.ant-modal-close, .ant-drawer-header')) return
  const field = currentTarget.querySelector<HTMLElement>(FIELD)
  if (field?.matches(TYPED_INTO)) return field.focus()
  const dialog = target.closest<HTMLElement>('[role="dialog"]')
  if (!dialog) return
  dialog.tabIndex = -1
  dialog.focus()
}
