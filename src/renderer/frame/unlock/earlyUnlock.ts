// The unlock screen in plain elements. It is there while the screens still load, so that nobody waits to type.
import '#ui/passwordField.css'
import '#renderer/frame/gateFrame.css'
import './keyScreen.css'
import './unlockScreen.css'
import './earlyUnlock.css'
import { MOMENT_SIZES } from '#ui/pictures/momentImages.ts'

import { KEYS_COPY } from './keysCopy.ts'

interface EarlyUnlock {
  element: HTMLElement
  field: HTMLInputElement
  /** Enter was pressed. */
  submitted: boolean
}

let shown: EarlyUnlock | null = null

const markup = `<div class="kivo-gate-frame__screen"><div class="kivo-key-screen">
  <div class="kivo-key-screen__strip"></div>
  <main class="kivo-key-screen__column">
    <div class="kivo-key-screen__picture" style="height: ${MOMENT_SIZES['unlock-disc'][1]}px"></div>
    <h1 class="kivo-key-screen__title">${KEYS_COPY.unlockTitle}</h1>
    <p>${KEYS_COPY.unlockText}</p>
    <form class="kivo-unlock-screen">
      <label for="early-password">${KEYS_COPY.passwordLabel}</label>
      <span class="kivo-password-field" data-size="large">
        <input class="kivo-password-field__input" id="early-password" type="password" spellcheck="false"
          autocapitalize="off" autocomplete="current-password" placeholder="${KEYS_COPY.passwordLabel}" />
      </span>
      <p class="kivo-unlock-screen__problem"></p>
      <button type="submit" class="kivo-btn-filled kivo-btn-large" disabled>${KEYS_COPY.unlock}</button>
    </form>
  </main>
</div></div>`

export function showEarlyUnlock(): void {
  const element = document.createElement('div')
  element.className = 'kivo-early-unlock kivo-gate-frame'
  element.innerHTML = markup
  const field = element.querySelector('input') as HTMLInputElement
  const button = element.querySelector('button') as HTMLButtonElement
  const early = { element, field, submitted: false }
  // The screens unlock with it, once the service has told them that the sign-in still holds.
  function setSubmitted(submitted: boolean) {
    early.submitted = submitted
    button.textContent = submitted ? KEYS_COPY.unlocking : KEYS_COPY.unlock
  }
  element.addEventListener('submit', (event) => {
    event.preventDefault()
    setSubmitted(true)
  })
  // A disabled button lets no Enter through.
  field.addEventListener('keydown', ({ key }) => setSubmitted(key === 'Enter'))
  document.body.append(element)
  field.focus()
  shown = early
}

export interface TypedEarly {
  password: string
  submitted: boolean
  /** Where the caret stands. */
  caret: number
}

export const typedEarly = (): TypedEarly | null =>
  shown && {
    password: shown.field.value,
    submitted: shown.submitted,
    caret: shown.field.selectionStart ?? shown.field.value.length,
  }

/** Once the screens show something of their own. */
export function removeEarlyUnlock(): void {
  shown?.element.remove()
  shown = null
}
