// What the card shows: the main process decides it, and the card's page draws it.

export type CardView = 'inbound' | 'outbound' | 'active'

export interface PartyDisplay {
  title: string
  /** The number, when the title is a name or a screening label. */
  subtitle: string
  known: boolean
  screened: boolean
  whisper: string
  note: string
  /** Whether the menu may lead to the party's texts and contact. */
  contactable: boolean
  place: { practice: string; line: string; showsAs: string } | null
}

export interface CardState {
  view: CardView
  party: PartyDisplay
  connecting: boolean
  /** The page has the provider's invite, without which nobody can answer. */
  answerable: boolean
  aiOffered: boolean
  muted: boolean
  held: boolean
  failure: string | null
}

export type CallWindowAction =
  | 'answer'
  | 'decline'
  | 'voicemail'
  | 'send-to-ai'
  | 'mute'
  | 'hold'
  | 'dtmf'
  | 'message'
  | 'contact'

export interface CallWindowUpdate {
  party?: PartyDisplay
  status?: 'connecting' | 'active' | 'held' | 'failed'
  message?: string
  muted?: boolean
  held?: boolean
  answerable?: boolean
  sendToAi?: boolean
}

export function withUpdate(
  state: CardState,
  { party, status, message, muted, held, answerable, sendToAi }: CallWindowUpdate,
): CardState {
  return {
    view: state.view,
    party: party ?? state.party,
    connecting: state.connecting || status === 'connecting',
    answerable: answerable ?? state.answerable,
    aiOffered: sendToAi ?? state.aiOffered,
    muted: muted ?? state.muted,
    held: held ?? (status ? status === 'held' : state.held),
    failure: state.failure ?? (status === 'failed' ? (message ?? "Couldn't connect the call") : null),
  }
}

export const canBeAnswered = ({ view, connecting, failure }: CardState): boolean =>
  view === 'inbound' && !connecting && failure === null

/** The actions in the options menu, from the top. */
export function menuActions(state: CardState): string[] {
  return [
    ...(canBeAnswered(state) ? ['voicemail', ...(state.aiOffered ? ['send-to-ai'] : [])] : []),
    ...(state.party.contactable ? ['message', 'contact'] : []),
  ]
}
