import type { ComponentProps } from 'react'

import { cx } from './cx.ts'

const LOOKS = {
  filled: 'kivo-btn-filled',
  tinted: 'kivo-btn-tinted',
  square: 'kivo-btn-tinted kivo-btn-tinted--icon',
  icon: 'kivo-btn-icon',
  quiet: 'kivo-link',
}

export interface ActionButtonProps extends ComponentProps<'button'> {
  /**
   * - filled: the one main action of a page, panel or start screen; tinted: every other action there;
   * - square: a tinted one that shows only an icon;
   * - icon: an action without words in a row or a header;
   * - quiet: one with words in a row or a sentence (`LinkButton` is shorter where it is enough).
   */
  look?: keyof typeof LOOKS
  /** As high as the fields of the start and lock screens. */
  large?: boolean
  /** Its work is under way: it can't be pressed again. */
  busy?: boolean | undefined
}

/**
 * Every button with a look of its own has it from here. The framework's Button is for the footers of dialogs and drawers,
 * for a place beside one of its fields, and for what destroys something.
 */
export function ActionButton({
  look = 'tinted',
  large = false,
  busy = false,
  disabled = false,
  className,
  ...rest
}: ActionButtonProps) {
  return (
    <button
      type="button"
      aria-busy={busy || undefined}
      {...rest}
      className={cx(LOOKS[look], large && 'kivo-btn-large', className)}
      disabled={disabled || busy}
    />
  )
}
