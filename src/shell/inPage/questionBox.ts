// Wires the buttons of a question box. The box itself is plain markup; see questionBox.ts of the main process.
import { send } from './transport.ts'

addEventListener('DOMContentLoaded', () => {
  const buttons = [...document.querySelectorAll('button')]
  const answer = (button: Element | null) => button && send('answer', buttons.indexOf(button as HTMLButtonElement))
  for (const button of buttons) button.addEventListener('click', () => answer(button))
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') answer(document.querySelector('[data-cancel]'))
  })
  send('height', document.documentElement.offsetHeight)
})
