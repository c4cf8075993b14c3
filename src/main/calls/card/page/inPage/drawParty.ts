/*
 * Fills the card with the other party, the place of the call and a status line. Drawing starts at
 * applyParty, which takes a whole CardState and passes what is needed on to secondLine and
 * drawPlace; drawPlace in turn has placeLabel word the spoken version. No state is kept here
 * between draws, only what is already in the page.
 */
import type { CardState, CardView, PartyDisplay } from '#main/calls/card/page/cardState.ts'

import { element, setLabel, setText, showIf } from './elements.ts'

const PLACE_LEAD = { inbound: 'Incoming call to', outbound: 'Calling from', active: 'Call on' }

/**
 * The first match wins: a failure hides every other status, and a call both held and muted reads
 * "On hold".
 */
function secondLine({ view, party, connecting, muted, held, failure }: CardState): string {
  if (failure !== null) return failure
  if (view === 'inbound') return connecting ? 'Connecting…' : (party.screened && party.subtitle) || 'Incoming'
  if (view === 'outbound') return 'Calling…'
  if (held) return 'On hold'
  if (muted) return 'Muted'
  return party.place ? 'In call' : ''
}

/** As a screen reader says it: "Incoming call to North Clinic, Front desk line". */
function placeLabel(view: CardView, { practice, line, showsAs }: NonNullable<PartyDisplay['place']>): string {
  // "Front desk" is spoken as "Front desk line", while "Front desk line" doesn't get the word
  // twice.
  const lineText = !line || /\bline$/i.test(line) ? line : `${line} line`
  return `${PLACE_LEAD[view]} ${[practice, lineText].filter(Boolean).join(', ')}${showsAs ? `. Shows as ${showsAs}` : ''}`
}

function drawPlace(view: CardView, place: PartyDisplay['place']): void {
  showIf('place', place)
  if (!place) return
  const { practice, line, showsAs } = place
  setLabel('place', placeLabel(view, place), [practice, line].filter(Boolean).join(' · '))
  setText('practice', practice)
  showIf('practice', practice)
  showIf('separator', practice && line)
  setText('line', line)
  setText('caller-id', showsAs)
  showIf('shows-as', showsAs)
}

/** Text that may be cut off has its whole wording as the tooltip. */
function drawText(id: string, text: string): void {
  setText(id, text)
  element(id).title = text
}

export function applyParty(state: CardState): void {
  const { view, party, failure } = state
  drawText('name', party.title)
  // The alert role is set before the text changes below, so that a screen reader announces the
  // failure.
  if (failure !== null) {
    document.body.classList.add('failed')
    element('sub').setAttribute('role', 'alert')
    element('sub').title = failure
  }
  setText('sub', secondLine(state))
  showIf('screening-mark', view === 'inbound' && party.screened)
  drawPlace(view, party.place)
  if (view === 'inbound') {
    drawText('hint-text', party.whisper)
    showIf('hint', party.whisper)
  } else {
    drawText('note', party.note)
    showIf('note', party.note)
  }
}
