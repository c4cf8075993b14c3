/*
 * Shows the banner for an update that is ready or didn't finish installing, and passes the
 * person's choice on to the updater. updateBannerView decides from the status, the stored
 * dismissal and the time whether there is a banner and which form it takes; the component draws
 * that and wires the buttons. A choice changes nothing here directly: the banner follows the next
 * status or a change in the dismissal store.
 */
import { useEffect, useRef } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import type { UpdateChoice } from '#shared/account/updates.ts'
import { describeInstallTime, nextQuietTime, quietTimeLabel } from '#shared/account/updateTimes.ts'
import { addDays, startOfDay } from '#shared/time/day.ts'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'
import { useToast } from '#ui/useToast.ts'

import { bannerDismissal, dismissBanner } from './bannerDismissal.ts'
import { UPDATE_COPY } from './updateCopy.ts'
import { updateBannerView } from './updateViews.ts'
import { useUpdateStatus } from './useUpdateStatus.ts'

/** Offers a downloaded update: now, tonight or later. */
export function UpdateBanner() {
  const [status] = useUpdateStatus()
  const dismissal = useStore(bannerDismissal)
  const toast = useToast()
  const now = useNow('minute').getTime()

  // Asking for updates, or a click on the desktop notice, brings a dismissed banner back.
  const asks = status ? status.userCheck + status.bannerReveal : 0
  // Only a rise clears the dismissal: from 1 to 2 does, while a fall from 2 to 0 just moves the
  // mark. It is a ref because moving it needs no new render.
  const seen = useRef(asks)
  useEffect(() => {
    if (asks > seen.current) dismissBanner(null)
    seen.current = asks
  }, [asks])

  const view = updateBannerView(status, dismissal, now)
  // The hooks all stand above this return, since React needs them in the same order on every
  // render.
  if (!view) return null

  // What became of it shows in the next status.
  const restart = () => void window.kivo.updater.installUpdate().catch(() => {})
  function choose(choice: Exclude<UpdateChoice, 'now'>) {
    void window.kivo.updater.choose(choice).catch(() => {})
    // One reading of the clock serves both the quiet time and its wording, so the two can't fall
    // on different days.
    const at = Date.now()
    const tonight = UPDATE_COPY.chosenTonight(describeInstallTime(nextQuietTime(at), at))
    toast.success(choice === 'tonight' ? tonight : UPDATE_COPY.chosenLater, { key: 'kivo-update-choice', seconds: 4 })
  }

  // A dismissal counts for this version until the next day starts: closed on Tuesday at 15:00, the
  // banner may return from midnight.
  if (!view.choices)
    return (
      <Banner
        tone="info"
        action={view.action.label}
        actionDisabled={view.action.disabled}
        onAction={restart}
        onDismiss={
          view.dismissible
            ? () => dismissBanner({ version: view.version, until: startOfDay(addDays(Date.now(), 1)) })
            : undefined
        }
      >
        {view.text}
      </Banner>
    )
  // This form has no dismissal. "Later" and "Install tonight" put the update off, and
  // updateBannerView reads that from the plan in the status.
  return (
    <Banner
      tone="info"
      title={view.text}
      actions={
        <>
          <LinkButton disabled={view.action.disabled} onClick={restart}>
            {view.action.label}
          </LinkButton>
          <LinkButton onClick={() => choose('later')}>{UPDATE_COPY.later}</LinkButton>
          {view.choices.tonight && (
            <span title={`Installs around ${quietTimeLabel()} when no one is on a call. Kivo reopens by itself.`}>
              <LinkButton onClick={() => choose('tonight')}>{UPDATE_COPY.tonight}</LinkButton>
            </span>
          )}
        </>
      }
    >
      {view.notes}
    </Banner>
  )
}
