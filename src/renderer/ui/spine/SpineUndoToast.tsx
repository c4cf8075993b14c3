/*
 * Shows the controller's current toast and undoes it by its button or by Ctrl+Z or Cmd+Z. The
 * pointer or the focus inside it holds the undo time, and leaving lets it run on. The outer
 * element is there even without a toast, because a live region should exist before its text
 * arrives.
 */
import './spine.css'
import { useContext, useEffect } from 'react'

import { isTypingTarget } from './isTypingTarget.ts'
import { SpineDoneContext, useDoneToast } from './spineDone.ts'

export function SpineUndoToast({ placement }: { placement: 'fixed' | 'inline' }) {
  const controller = useContext(SpineDoneContext)?.controller
  const toast = useDoneToast()
  const up = toast !== null

  // Depends on whether a toast is up, not on which one, so the listener stays when one toast
  // replaces another.
  useEffect(() => {
    if (!up || !controller) return
    const undoByKey = (event: KeyboardEvent) => {
      const undoes = (event.ctrlKey || event.metaKey) && !event.shiftKey && event.key.toLowerCase() === 'z'
      // In a text field the same keys must undo the typing instead.
      if (!undoes || isTypingTarget(event.target)) return
      event.preventDefault()
      controller.undo()
    }
    window.addEventListener('keydown', undoByKey)
    return () => window.removeEventListener('keydown', undoByKey)
  }, [up, controller])

  const hold = () => controller?.hold(true)
  const release = () => controller?.hold(false)
  return (
    <div
      className="kivo-spine-toast"
      data-placement={placement}
      data-up={up}
      role="status"
      aria-live="polite"
      aria-atomic
      onPointerEnter={hold}
      onPointerLeave={release}
      onFocus={hold}
      onBlur={release}
    >
      {toast && (
        <>
          <span className="kivo-text-cut">{toast.label}</span>
          <button type="button" className="kivo-spine-toast-undo" onClick={() => controller?.undo(toast.id)}>
            Undo
          </button>
        </>
      )}
    </div>
  )
}
