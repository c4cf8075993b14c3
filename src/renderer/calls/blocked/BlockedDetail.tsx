/*
 * Draws the detail pane for one group of blocked calls. blockedDetailView decides the wording, the
 * facts and which set of actions applies; the component builds the buttons for each set and
 * renders the chosen one. Their clicks go to the tab's actions, to placing a call, or to
 * onOpenContact.
 */
import type { ReactNode } from 'react'

import { CallPane, CallPaneActions, Facts } from '#renderer/calls/detail/CallPane.tsx'
import { callBack } from '#renderer/calls/place/placeCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { firstName } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import {
  BanIcon,
  PersonIcon,
  PersonPlusIcon,
  PhoneCallbackIcon,
  PhoneIcon,
  UndoIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { BLOCKED_COPY } from './blockedCopy.ts'
import { BLOCKED_ICONS } from './blockedIcons.ts'
import type { BlockedGroup } from './blockedModel.ts'
import { blockedDetailView, type BlockedDetailModel } from './blockedViews.ts'
import type { BlockedTab } from './useBlockedTab.ts'

interface BlockedDetailProps {
  group: BlockedGroup
  tab: BlockedTab
  onOpenContact: (phone: string) => void
}

/**
 * The result type is unknown so that a handler may return a promise or nothing; the pane doesn't
 * use what comes back.
 */
type PaneButton = [label: string, icon: KivoIcon, onClick: () => unknown]

function eyebrowMark(icon: BlockedDetailModel['eyebrowIcon']): ReactNode {
  // The value "dot" has no entry to look up in BLOCKED_ICONS, so it has to be handled before the
  // lookup.
  if (icon === 'dot') return <StatusDot tone="attention" label="Saved contact" />
  const Icon = BLOCKED_ICONS[icon]
  return <Icon size={14} />
}

export function BlockedDetail({ group, tab: { events, context, now, actions }, onOpenContact }: BlockedDetailProps) {
  const place = usePlaceCall()
  const view = blockedDetailView(group, events, context, now)
  const { name, title } = view
  // Takes the first event as the newest, so the group must hold at least one event and be ordered
  // newest first. Calling back uses the line of that event, and "not spam" applies to that event
  // alone.
  const {
    phone,
    events: [newest],
  } = group

  const unblock = (label: string): PaneButton => [label, UndoIcon, () => actions.unblock(phone, title)]
  // Both versions call onOpenContact with the number; a known name changes just the label and the
  // icon.
  const contact: PaneButton = [
    name ? 'Open contact' : 'Save as contact',
    name ? PersonIcon : PersonPlusIcon,
    () => onOpenContact(phone),
  ]
  const notSpam: PaneButton = [BLOCKED_COPY.notSpam, PhoneCallbackIcon, () => actions.allowWithUndo(newest)]
  // All the sets are built on every render, including those not shown, so firstName also runs when
  // there is no name. In the screening set, the "not spam" button drops out once view.allowed is
  // true.
  const buttons: Record<BlockedDetailModel['actions'], PaneButton[]> = {
    list: [unblock('Unblock'), contact],
    contact: [
      unblock(`Unblock ${firstName(name)}`),
      ['Call', PhoneIcon, () => place(callBack(newest.lineId, phone))],
      contact,
    ],
    screening: [
      ['Block this number', BanIcon, () => actions.confirmBlock({ phone, name })],
      ...(view.allowed ? [] : [notSpam]),
    ],
    unblocked: [['Block again', BanIcon, () => actions.blockAgain(phone, name)], contact],
    none: [],
  }

  return (
    <CallPane
      eyebrow={view.eyebrow}
      eyebrowMark={eyebrowMark(view.eyebrowIcon)}
      title={title}
      numberOnly={!name}
      sub={view.sub}
    >
      {view.actions !== 'none' && (
        <CallPaneActions>
          {/* Keyed by position, so that the focus stays when "Unblock" becomes "Block again". */}
          {buttons[view.actions].map(([label, Icon, onClick], index) => (
            <ActionButton key={index} onClick={onClick}>
              <Icon size={16} />
              {label}
            </ActionButton>
          ))}
        </CallPaneActions>
      )}
      {view.text && <p>{view.text}</p>}
      <Facts facts={view.facts} />
    </CallPane>
  )
}
