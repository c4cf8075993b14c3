// The card's page needs no network. Its markup holds no word about the party: the script sets
// those as text, from the state that travels along as JSON.
import { randomBytes } from 'node:crypto'

import { DTMF_KEYPAD } from '#shared/calls/keypad.ts'
import type { Reply } from '#shell/api.ts'

import { FONT_FACES } from './cardFonts.ts'
import { icon } from './cardIcons.ts'
import type { CallWindowAction, CardState, CardView } from './cardState.ts'
import { source as script } from './inPage/card.ts?script'

import styles from './card.css?raw'

/**
 * Spoken names for the two signs; the other keys are announced by their digit and letters.
 */
const KEY_NAMES: Record<string, string> = { '*': 'Star', '#': 'Pound' }

/**
 * Everything starts out forbidden. The nonce admits the page's one script, inline styles are
 * needed for its style element, and fonts come from the card's own origin, where cardFont answers
 * for them.
 */
const cardPolicy = (nonce: string) =>
  [
    "default-src 'none'",
    `script-src 'nonce-${nonce}'`,
    "script-src-attr 'none'",
    "style-src 'unsafe-inline'",
    'img-src data:',
    "font-src 'self'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ')

/**
 * The id doubles as the action that a click sends. Passing something else as the last argument
 * leaves the action out, as the options and keypad buttons do, so the general click handler
 * ignores them. Label and content go in unescaped and must be fixed text, never a party's words.
 */
const button = (id: string, className: string, label: string, content: string, more = `data-action="${id}"`) =>
  `<button id="${id}" class="${className}" aria-label="${label}" title="${label}" ${more}>${content}</button>`

/**
 * Has no id, because the inbound view already has a button with the id send-to-ai. The script
 * finds both by their action when it disables them.
 */
const menuItem = (action: CallWindowAction, content: string) =>
  `<button role="menuitem" data-action="${action}">${content}</button>`

const MENU = `<div id="menu" role="menu" aria-label="Call options" hidden>
  ${menuItem('voicemail', `${icon('voicemail', 16)}Send to voicemail`)}
  ${menuItem('send-to-ai', `${icon('ai', 16)}Send to AI receptionist`)}
  ${menuItem('message', `${icon('message', 16)}Message`)}
  ${menuItem('contact', `${icon('user', 16)}${icon('user-plus', 16)}<span id="contact-label"></span>`)}
</div>`

/**
 * Declining, cancelling and ending share one id and one action; only the label tells them apart.
 */
const endButton = (label: string) => button('decline', 'round end', label, icon('hangup', 20))

const CALL_BUTTONS: Record<CardView, string> = {
  inbound:
    button('send-to-ai', 'round ai', 'Send to AI receptionist', icon('ai', 20)) +
    endButton('Decline') +
    button('answer', 'round answer', 'Answer', icon('answer', 20)),
  outbound: endButton('Cancel call'),
  active: endButton('End call'),
}

/**
 * These carry a digit instead of an action, so a click reaches the keypad's handler and isn't sent
 * as an action of its own.
 */
const KEYS = DTMF_KEYPAD.map(
  ({ digit, letters }) =>
    `<button data-digit="${digit}" aria-label="${KEY_NAMES[digit] ?? `${digit} ${letters}`}">${digit} <small>${letters}</small></button>`,
).join('')

const NOTE = '<p id="note" role="note"></p>'

const ROWS: Record<CardView, string> = {
  inbound: `<p id="hint">${icon('speaker', 14)}<span id="hint-text"></span></p>`,
  outbound: NOTE,
  active: `<div id="keypad" hidden>
    <output id="digits" aria-label="Keys pressed" aria-live="polite"><span></span></output>
    <div id="keys">${KEYS}</div>
    <p id="keypad-note" role="status"></p>
  </div>
  <div id="controls">
    ${button('mute', 'round control', 'Mute', icon('mic', 18) + icon('mic-off', 18))}
    ${button('hold', 'round control', 'Hold', icon('pause', 18) + icon('play', 18))}
    ${button('keypad-toggle', 'round control', 'Keypad', icon('keypad', 18), '')}
    <span id="timer" role="timer" aria-label="Call length"></span>
  </div>${NOTE}`,
}

/** No text in it can end the element that it stands in. */
const embeddable = (value: unknown) =>
  JSON.stringify(value).replace(/[<\u2028\u2029]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`)

export function cardPage(state: CardState): Reply {
  // The header and the script element must carry the same value, or the browser refuses the script
  // and the party stays blank.
  const nonce = randomBytes(16).toString('base64')
  const body = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Kivo call</title>
<link rel="icon" href="data:,">
<style>${FONT_FACES}${styles}</style>
<body${state.view === 'inbound' ? '' : ' class="typeface"'}>
<main>
${MENU}
<div id="card">
  <div id="head">
    ${button('options', 'options', 'Call options', icon('more', 20), 'aria-haspopup="menu" aria-expanded="false"')}
    <span id="screening-mark">${icon('screening', 20)}</span>
    <div id="party"><h1 id="name"></h1><p id="sub"${state.view === 'active' ? ' aria-live="polite"' : ''}></p></div>
    <div id="call-buttons">${CALL_BUTTONS[state.view]}</div>
  </div>
  <p id="place" role="img">
    ${icon('line', 14)}<span id="practice"></span><span id="separator">·</span><span id="line"></span>
    <span id="shows-as">Shows as <b id="caller-id"></b></span>
  </p>
  ${ROWS[state.view]}
</div>
</main>
<script nonce="${nonce}">const initialState = ${embeddable(state)};${script}</script>`
  return { body, headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': cardPolicy(nonce) } }
}
