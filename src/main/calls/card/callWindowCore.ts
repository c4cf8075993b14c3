/*
 * Holds the state of the floating call card and passes changes to the surface that shows it.
 * `page` is null without a card; `load` replaces it, `send` updates its state, and `dismiss`
 * clears it. The party and the controls live outside it, so they carry over when a ringing card
 * turns active.
 */
import type { CardSource, CardSurface } from './cardSurface.ts'
import { withUpdate, type CallWindowUpdate, type CardState, type CardView } from './page/cardState.ts'
import { partyDisplay, type CallParty } from './partyDisplay.ts'

const FAILURE_SHOWN_MS = 3500

/** What the floating card shows, and when. Closing the card never ends a call. */
export function createCallWindow(createSurface: (source: CardSource) => CardSurface) {
  let party: CallParty = {}
  let controls = { muted: false, held: false }
  /** Null while there is no card. Each view is a page of its own. */
  let page: { state: CardState } | null = null
  let failureTimer: NodeJS.Timeout | undefined

  const surface = createSurface({
    // The surface reads the state from here, so `load` sets `page` before it calls
    // `surface.load()`.
    shown: () => page?.state ?? null,
    onClosed: () => void (page = null),
  })

  function load(view: CardView, answerable = true): void {
    // A timer left from an earlier failure would close the new card.
    clearTimeout(failureTimer)
    const fresh = { connecting: false, answerable, aiOffered: false, failure: null }
    const state = { view, party: partyDisplay(party), ...controls, ...fresh }
    page = { state }
    surface.load()
  }

  function begin(view: CardView, given: CallParty, answerable?: boolean): void {
    party = given
    controls = { muted: false, held: false }
    load(view, answerable)
  }

  function send(update: CallWindowUpdate): void {
    // Without a card the update is dropped, but party and controls are already stored for the next
    // `load`.
    if (!page) return
    page.state = withUpdate(page.state, update)
    surface.send(update)
  }

  function dismiss(): void {
    clearTimeout(failureTimer)
    page = null
    surface.close()
  }

  return {
    show: (given: CallParty, answerable = true) => begin('inbound', given, answerable),
    allowAnswer: () => void (page?.state.answerable === false && send({ answerable: true })),
    showOutbound: (given: CallParty) => begin('outbound', given),
    showActive(): void {
      // Only the hold is cleared; a mute set earlier stays.
      controls.held = false
      if (page?.state.view === 'active') send({ status: 'active' })
      else load('active')
    },
    updateParty(partial: CallParty): void {
      party = { ...party, ...partial }
      send({ party: partyDisplay(party) })
    },
    updateControls(update: Pick<CallWindowUpdate, 'status' | 'muted' | 'held'>): void {
      // Only a missing value keeps the old one: `{ muted: false }` unmutes and leaves `held`
      // alone.
      controls = { muted: update.muted ?? controls.muted, held: update.held ?? controls.held }
      send(update)
    },
    showFailure(message: string): void {
      if (!page) return
      send({ status: 'failed', message })
      // A second failure gets its full 3500 ms.
      clearTimeout(failureTimer)
      failureTimer = setTimeout(dismiss, FAILURE_SHOWN_MS)
    },
    /** An answer that arrives after the card has moved on is dropped. */
    offerSendToAi(available: Promise<boolean>): void {
      // Compared by identity: `send` keeps the same `page` object, while `load` makes a new one.
      const asked = page
      void available.then((yes) => yes && page === asked && send({ sendToAi: true }))
    },
    withdrawAiOffer: () => send({ sendToAi: false }),
    currentView: (): CardView | null => page?.state.view ?? null,
    dismiss,
  }
}

export type CallCard = ReturnType<typeof createCallWindow>
