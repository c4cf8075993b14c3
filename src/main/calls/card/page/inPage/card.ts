// The card's script. A button only asks: the card changes when the main process says that the call has.
import { canBeAnswered, menuActions, withUpdate, type CardState } from '#main/calls/card/page/cardState.ts'

import { onUpdate, send } from './bridge.ts'
import { startCallControls } from './callControls.ts'
import { dragByCard } from './dragging.ts'
import { applyParty } from './drawParty.ts'
import { buttonAt, element, setLabel, showIf } from './elements.ts'
import { setMenuOpen, showMenuItems } from './menu.ts'
import { tellHeight } from './tellHeight.ts'
import { startRingback } from './tones.ts'

declare const initialState: CardState

let state = initialState
const drawControls = state.view === 'active' ? startCallControls() : null
const stopRingback = state.view === 'outbound' && state.failure === null ? startRingback() : null

function draw(): void {
  applyParty(state)
  showMenuItems(menuActions(state), state.party.known)
  showIf('call-buttons', state.failure === null)
  drawControls?.(state)
  if (state.view !== 'inbound') return
  showIf('answer', canBeAnswered(state))
  element('answer').toggleAttribute('disabled', !state.answerable)
  setLabel('answer', 'Answer', state.answerable ? 'Answer' : 'One moment: this line is getting ready')
  showIf('send-to-ai', canBeAnswered(state) && state.aiOffered)
  setLabel('decline', state.connecting ? 'Cancel' : 'Decline')
}

function disableSendToAi(disabled: boolean): void {
  for (const button of document.querySelectorAll('[data-action="send-to-ai"]'))
    button.toggleAttribute('disabled', disabled)
}

onUpdate((_event, update) => {
  state = withUpdate(state, update)
  if (update.status) stopRingback?.()
  if (update.sendToAi) disableSendToAi(false)
  draw()
})

addEventListener('click', (event) => {
  const button = buttonAt(event)
  const action = button?.dataset.action
  if (!action || button.disabled) return
  setMenuOpen(false)
  // Once Answer is gone, Cancel moves into its place: the second half of a double click must not hang up.
  if (action === 'decline' && event.detail > 1) return
  if (action === 'send-to-ai') disableSendToAi(true)
  send(action)
})

// A click gives the card the focus too, so a focus ring is drawn only for someone who uses the keyboard on it.
addEventListener(
  'keydown',
  ({ key }) => {
    if (/^(Tab|Enter| |Arrow\w+)$/.test(key)) document.body.classList.add('keyboard')
  },
  true,
)
addEventListener('mousedown', () => document.body.classList.remove('keyboard'))

// A ringing card is shown once its page has loaded, and doesn't wait for the typeface.
async function takeTypeface(): Promise<void> {
  await Promise.allSettled([...document.fonts].map((face) => face.load()))
  document.body.classList.add('typeface')
}
addEventListener('load', () => setTimeout(() => void takeTypeface()))

dragByCard()
draw()
tellHeight()
