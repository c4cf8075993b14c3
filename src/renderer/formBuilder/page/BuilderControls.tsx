// The controls that both layouts have.
import type { ReactNode } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import {
  ChevronLeftIcon,
  MonitorIcon,
  RedoIcon,
  ShareIcon,
  SmartphoneIcon,
  TabletIcon,
  UndoIcon,
} from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

/**
 * Icon and name together, for use as an option's label.
 */
const deviceLabel = (icon: ReactNode, name: string) => (
  <span className="kivo-builder__device">
    {icon} {name}
  </span>
)

/**
 * The values are what the builder stores as place.device and hands to the canvas, so renaming one
 * changes more than the text shown here.
 */
export const DEVICES = [
  { value: 'desktop', label: deviceLabel(<MonitorIcon size={14} />, 'Computer') },
  { value: 'tablet', label: deviceLabel(<TabletIcon size={14} />, 'Tablet') },
  { value: 'mobile', label: deviceLabel(<SmartphoneIcon size={14} />, 'Phone') },
] as const

export const BackLink = ({ onBack }: { onBack: () => void }) => (
  <LinkButton icon={<ChevronLeftIcon size={16} />} onClick={onBack}>
    My forms
  </LinkButton>
)

export const ShareButton = ({ onShare }: { onShare: () => void }) => (
  <ActionButton onClick={onShare}>
    <ShareIcon size={16} />
    Share
  </ActionButton>
)

/**
 * Whether a step can be taken is decided by the owner of the history; the buttons just reflect it.
 */
export interface UndoButtonsProps {
  canUndo: boolean
  canRedo: boolean
  onUndo: () => void
  onRedo: () => void
}

export function UndoButtons({ canUndo, canRedo, onUndo, onRedo }: UndoButtonsProps) {
  // The shortcuts are text for the tooltip. These buttons don't listen for the keys themselves, so
  // a changed shortcut has to be changed here too.
  const steps = [
    { name: 'Undo', keys: '⌘Z', Icon: UndoIcon, enabled: canUndo, run: onUndo },
    { name: 'Redo', keys: '⇧⌘Z', Icon: RedoIcon, enabled: canRedo, run: onRedo },
  ]
  // Returns an array without a wrapper, so both buttons become direct children of the caller's
  // toolbar, and each needs a key.
  return steps.map(({ name, keys, Icon, enabled, run }) => (
    <ActionButton
      key={name}
      look="icon"
      aria-label={name}
      title={`${name} (${keys})`}
      disabled={!enabled}
      onClick={run}
    >
      <Icon size={18} />
    </ActionButton>
  ))
}

/**
 * Label and disabled state travel together, so the caller works out both from the same state and
 * the button adds no rule of its own.
 */
export interface PublishButtonProps {
  publish: { label: string; disabled: boolean }
  onPublish: () => void
}

export const PublishButton = ({ publish, onPublish }: PublishButtonProps) => (
  <ActionButton look="filled" disabled={publish.disabled} onClick={onPublish}>
    {publish.label}
  </ActionButton>
)
