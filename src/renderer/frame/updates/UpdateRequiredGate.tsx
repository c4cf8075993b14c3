/*
 * Puts a dialog over the app when the service no longer accepts this version, and offers the way
 * to a newer one. useRequired says whether it is open, useUpdateStatus follows the update, and
 * updateGateView turns that status into a line, up to two buttons and a note. Both buttons hand
 * their kind to one shared action, so they share its busy state and its error.
 */
import './updateRequiredGate.css'
import { Button } from 'antd'
import { useEffect, useState } from 'react'

import { LockEmergency } from '#renderer/calls/emergency/LockEmergency.tsx'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { UpdateRequiredState } from '#shared/ipcChannels/core.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { KivoProgress } from '#ui/loaders/KivoProgress.tsx'

import { downloadUrl, gateIntro, megabytes, updateGateView, type GateAction } from './updateViews.ts'
import { useUpdateStatus } from './useUpdateStatus.ts'

/** Above the lock screen too: a version that the service refuses can still update. */
const LAYER = 2200
const FAILED = "That didn't work. Try again in a moment."

/**
 * Starts as not required, so the dialog stays hidden until something says otherwise. A failed read
 * leaves it that way, and a later change can still open it.
 */
function useRequired(): UpdateRequiredState {
  const [state, setState] = useState<UpdateRequiredState>({ required: false, minVersion: null })
  useEffect(() => {
    const { updateRequired } = window.kivo
    // Listens before it reads, so that a change between the two isn't missed.
    const stop = updateRequired.onChange(setState)
    // The answer may be older than a change that came in meanwhile. A state that is already
    // `required` therefore stays, and the answer counts only in the other case.
    updateRequired.get().then(
      (read) => setState((current) => (current.required ? current : read)),
      () => {},
    )
    return stop
  }, [])
  return state
}

/** Blocks every screen once the service refuses this version, and leads to the update. 911 stays within reach. */
export function UpdateRequiredGate({ signedIn }: { signedIn: boolean }) {
  const { required, minVersion } = useRequired()
  const [status, setStatus] = useUpdateStatus(required)
  const view = updateGateView(status)
  const act = useAction(
    async (kind: GateAction['kind']) => {
      // A retry puts the result of the check into the status at once. The last branch is
      // `download`: the user agent picks the Mac installer, and anything else gets the Windows
      // one.
      const { updater, system } = window.kivo
      if (kind === 'restart') await updater.installUpdate()
      else if (kind === 'retry') setStatus(await updater.checkForUpdates())
      else await system.openExternal(downloadUrl(kivoConfig.updatesUrl, navigator.userAgent.includes('Mac')))
    },
    { check: null, inline: true, failure: FAILED },
  )
  // As constants of their own they stay narrowed inside the click handlers below, which
  // `view.primary` would not.
  const { primary, secondary } = view

  // The dialog gets no close handler and ignores clicks outside it, because only `required`
  // decides when it goes.
  return (
    <Dialog
      open={required}
      title="Update Kivo"
      width={480}
      zIndex={LAYER}
      centered
      closeOnOutsideClick={false}
      footer={<LockEmergency on={signedIn} tone="page" />}
    >
      <div className="kivo-update-required-gate">
        <p>{gateIntro(minVersion)}</p>
        <div className="kivo-update-required-gate__status" role="status" aria-live="polite">
          {view.busy ? (
            <KivoProgress
              label={view.line}
              value={view.bytes?.transferred ?? 0}
              total={view.bytes?.total ?? null}
              format={megabytes}
            />
          ) : (
            view.line
          )}
        </div>
        {act.error && <ErrorLine>{FAILED}</ErrorLine>}
        {primary && (
          <div className="kivo-update-required-gate__actions">
            {secondary ? (
              <Button type="text" disabled={act.busy} onClick={() => act.run(secondary.kind)}>
                {secondary.label}
              </Button>
            ) : (
              <span />
            )}
            <Button type="primary" size="large" loading={act.busy} onClick={() => act.run(primary.kind)}>
              {primary.label}
            </Button>
          </div>
        )}
        {view.note && <p className="kivo-text-quiet">{view.note}</p>}
      </div>
    </Dialog>
  )
}
