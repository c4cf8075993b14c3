// Scripts that benchmarks run inside the application's page.
import { PASSWORD } from '#e2e/support/portal.ts'

/** A quick click: a row gets the focus when the button goes down, and the click comes when it goes up. */
export const PRESS_MS = 50

export const UNTIL = `const until = async (find) => { while (!find()) await new Promise(requestAnimationFrame); return find() }`

export const UNLOCK = `(async () => {
  ${UNTIL}
  const field = () => document.querySelector('input:focus:enabled')
  await until(field)
  document.execCommand('insertText', false, ${JSON.stringify(PASSWORD)})
  await new Promise((later) => setTimeout(later, 300))
  // The early screen's field may have given way to the next one's meanwhile.
  ;(await until(field)).form.requestSubmit()
  await until(() => document.querySelector('nav'))
})()`
