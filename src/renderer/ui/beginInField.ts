const FIELD = 'input:enabled:not([type="hidden"]), textarea:enabled'
const TYPED_INTO = ':not([type="checkbox"], [type="radio"], [type="file"])'

/** A dialog or drawer begins in its first field, or as a whole, where Enter does nothing. */
export function beginIn(dialog: HTMLElement): void {
  const field = dialog.querySelector<HTMLElement>(FIELD)
  if (field?.matches(TYPED_INTO)) return field.focus()
  dialog.tabIndex = -1
  dialog.focus()
}

/** Where no field asks for the focus, the close or back button gets it, and Enter closes. Hand it the first focus event inside. */
export function beginInField({ target }: Pick<Event, 'target'>): void {
  if (!(target instanceof Element && target.closest('.ant-modal-close, .ant-drawer-header'))) return
  const dialog = target.closest<HTMLElement>('[role="dialog"]')
  if (dialog) beginIn(dialog)
}
