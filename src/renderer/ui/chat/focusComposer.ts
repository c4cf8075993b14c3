/** Leads the keyboard to where the open conversation is written in. */
export const focusComposer = () => document.querySelector<HTMLElement>('.kivo-chat-composer textarea:enabled')?.focus()

/** The `ref` of a message's button that goes away once it has done its work. */
export const composerIsNext = (button: HTMLElement | null) => () => {
  if (document.activeElement !== button) return
  // The button still stands in the page while this runs.
  queueMicrotask(() => {
    if (document.activeElement === document.body) focusComposer()
  })
}
