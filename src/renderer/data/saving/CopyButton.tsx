import { ActionButton, type ActionButtonProps } from '#ui/ActionButton.tsx'
import { CheckIcon, CopyIcon } from '#ui/icons/icons.ts'
import { useBriefly } from '#ui/useBriefly.ts'
import { useToast } from '#ui/useToast.ts'

const COPIED_MS = 2000

export interface CopyButtonProps {
  text: string
  /** With the icon look, the button's name for screen readers and its tooltip. */
  label?: string
  copiedLabel?: string
  /** What screen readers hear in place of `copiedLabel`. */
  copiedName?: string
  /** Named for screen readers after the button's word, where several stand on one screen. */
  what?: string
  look?: ActionButtonProps['look']
  /** Shows an icon beside the label too. */
  withIcon?: boolean
  disabled?: boolean
  autoFocus?: boolean
  /** Replaces the toast. */
  onFailed?: () => void
}

/** Copies `text` to the clipboard and says so for a moment. */
export function CopyButton({
  text,
  label = 'Copy',
  copiedLabel = 'Copied',
  copiedName,
  what,
  look = 'quiet',
  withIcon = look === 'icon',
  disabled = false,
  autoFocus = false,
  onFailed,
}: CopyButtonProps) {
  const toast = useToast()
  const [copied, showCopied] = useBriefly(COPIED_MS)

  const copy = () =>
    window.kivo.system
      .copyToClipboard(text)
      .then(showCopied, onFailed ?? (() => toast.error('Couldn’t copy. Try again.')))

  const shown = copied ? copiedLabel : label
  const Icon = copied ? CheckIcon : CopyIcon
  return (
    <ActionButton
      look={look}
      aria-live="polite"
      aria-label={what ? `${shown} ${what}` : copied ? copiedName : undefined}
      {...(look === 'icon' && { 'aria-label': shown, title: shown })}
      disabled={disabled}
      autoFocus={autoFocus}
      onClick={() => void copy()}
    >
      {withIcon && <Icon size={16} />}
      {look !== 'icon' && shown}
    </ActionButton>
  )
}
