/*
 * Shows one picture of a list in a dialog, with buttons to step through the others. It holds no
 * position itself: the parent passes `at` and must pass the new index back after onAt, or the
 * picture doesn't change.
 */
import type { ShotKey } from '#renderer/porting/guides/guideParts.ts'

import './shotViewer.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ChevronLeftIcon, ChevronRightIcon } from '#ui/icons/icons.ts'

import { ShotPicture } from './ShotPicture.tsx'

export const RECREATED = 'Picture recreated with sample data.'

export interface ShotViewerProps {
  shots: readonly ShotKey[]
  title: string
  /** The index of the picture that is shown. */
  at: number
  /**
   * Called with an index inside the list, since the buttons are disabled at both ends.
   */
  onAt: (index: number) => void
  onClose: () => void
}

export function ShotViewer({ shots, title, at, onAt, onClose }: ShotViewerProps) {
  // Undefined for an index outside the list, in which case the dialog opens without a picture.
  const shot = shots[at]
  // A single picture needs neither the count nor the buttons. With two, index 0 reads “1 of 2”.
  const several = shots.length > 1
  return (
    <Dialog title={title} width={1000} centered onClose={onClose}>
      <div className="kivo-shot-viewer">
        {shot && <ShotPicture shot={shot} />}
        <div className="kivo-shot-viewer__foot">
          <p aria-live="polite">{several ? `${RECREATED} ${at + 1} of ${shots.length}` : RECREATED}</p>
          {several && (
            <>
              <ActionButton disabled={at === 0} onClick={() => onAt(at - 1)}>
                <ChevronLeftIcon size={16} />
                Previous
              </ActionButton>
              <ActionButton disabled={at === shots.length - 1} onClick={() => onAt(at + 1)}>
                Next
                <ChevronRightIcon size={16} />
              </ActionButton>
            </>
          )}
        </div>
      </div>
    </Dialog>
  )
}
