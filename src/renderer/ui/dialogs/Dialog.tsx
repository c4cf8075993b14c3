import './dialog.css'
import { Button, Modal } from 'antd'
import { useEffect, useEffectEvent, useId, useRef, type FocusEvent, type FormEvent, type ReactNode } from 'react'

import { beginInField } from '#ui/beginInField.ts'
import { useCovered } from '#ui/theme/covered.ts'
import { useFocusBack } from '#ui/useFocusBack.ts'

export interface DialogAction {
  label: ReactNode
  onClick: () => unknown
  disabled?: boolean | undefined
  danger?: boolean | undefined
  /** Shown while the dialog is busy; without it the button shows a loader. */
  busyLabel?: ReactNode
}

export interface DialogProps {
  open?: boolean
  title: ReactNode
  children?: ReactNode
  /** Called for Cancel, Escape, the close button, a click outside and a lock. Without it the dialog can't be dismissed. */
  onClose?: (() => void) | undefined
  /** The main button. Enter in one of the dialog's fields presses it. */
  action?: DialogAction | undefined
  /** Null leaves the button out. */
  cancelLabel?: ReactNode
  /** For a left button that does something other than close, such as "Back". */
  onCancel?: () => void
  /** Replaces the two buttons. */
  footer?: ReactNode
  /** Disables the buttons and keeps the dialog open. */
  busy?: boolean | undefined
  /** Announced below the content. */
  error?: ReactNode
  /** Defaults to true only without an `action`, so that a stray click never discards what was typed. */
  closeOnOutsideClick?: boolean
  closeButton?: boolean
  width?: number | 'fit-content'
  centered?: boolean
  /** No opening animation, for a dialog that is typed into right after its shortcut. */
  instant?: boolean
  /** For a dialog outside the shell that has to lie above other dialogs or the lock screen. */
  zIndex?: number | undefined
  className?: string | undefined
}

/** Every modal dialog. A lock closes it, and the focus returns to whatever opened it. */
export function Dialog({ open = true, ...props }: DialogProps) {
  const covered = useCovered()
  const close = useEffectEvent(() => props.onClose?.())
  useEffect(() => {
    if (open && covered) close()
  }, [open, covered])
  return open && !covered ? <OpenDialog {...props} /> : null
}

function OpenDialog({
  title,
  children,
  onClose,
  action,
  cancelLabel = 'Cancel',
  onCancel = onClose,
  footer,
  busy = false,
  error,
  closeOnOutsideClick = !action,
  closeButton = true,
  width = 480,
  centered = false,
  instant = false,
  zIndex,
  className,
}: DialogProps) {
  useFocusBack()
  const formId = useId()
  const dismissible = !!onClose && !busy
  const begunIn = useRef<HTMLElement | null>(null)

  function onFocus(event: FocusEvent<HTMLElement>) {
    const { target, currentTarget, relatedTarget } = event
    if (!begunIn.current) {
      begunIn.current = target
      beginInField(event)
    } else if (relatedTarget && !currentTarget.contains(relatedTarget) && target.matches('.ant-modal-close')) {
      // A drawer below took the focus from the field that had asked for it, and the framework fetched it back to this button.
      begunIn.current.focus()
    }
  }

  function submit(event: FormEvent) {
    event.preventDefault()
    // React passes the event on through portals, to the form of a dialog that opened this one.
    event.stopPropagation()
    if (event.target === event.currentTarget && action && !action.disabled && !busy) action.onClick()
  }

  const buttons = action && (
    <>
      {onCancel && cancelLabel !== null && (
        <Button disabled={busy} onClick={onCancel}>
          {cancelLabel}
        </Button>
      )}
      <Button
        type="primary"
        htmlType="submit"
        form={formId}
        danger={action.danger ?? false}
        disabled={action.disabled || (busy && !!action.busyLabel)}
        loading={busy && !action.busyLabel}
        aria-busy={busy}
      >
        {(busy && action.busyLabel) || action.label}
      </Button>
    </>
  )
  const content = (
    <>
      {children}
      {error && (
        <p className="kivo-dialog__error" role="alert">
          {error}
        </p>
      )}
    </>
  )

  return (
    <Modal
      open
      title={title}
      width={width}
      centered={centered}
      {...(instant && { transitionName: '', maskTransitionName: '' })}
      {...(zIndex === undefined ? {} : { zIndex })}
      {...(className === undefined ? {} : { className })}
      closable={closeButton && !!onClose && { disabled: busy }}
      keyboard={dismissible}
      mask={{ closable: dismissible && closeOnOutsideClick }}
      onCancel={() => dismissible && onClose()}
      footer={footer ?? buttons ?? null}
      wrapProps={{ onFocus }}
    >
      {action ? (
        <form id={formId} noValidate onSubmit={submit}>
          {content}
        </form>
      ) : (
        content
      )}
    </Modal>
  )
}
