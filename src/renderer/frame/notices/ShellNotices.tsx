/*
 * Stacks the notices of the whole practice: 911 alerts first, then the texting pause, then the 911
 * setup with its location question. The alerts come from a hook and are matched here with the
 * lines to name the one that called, while the pause is read from `textingPause.ts` and read again
 * on its event.
 */
import { useState } from 'react'

import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { PartGuard } from '#renderer/frame/shell/PartGuard.tsx'
import {
  currentTextingPause,
  TEXTING_PAUSED_EVENT,
  textingPausedNotice,
} from '#renderer/messages/texting/textingPause.ts'
import { serverOwnsSystemRows, usePracticeTodos } from '#renderer/today/todos/usePracticeTodos.ts'
import { emergencyAlertText } from '#shared/calls/emergencyWording.ts'
import { Banner } from '#ui/Banner.tsx'

import { EmergencySetup } from './EmergencySetup.tsx'
import { useEmergencyAlerts } from './useEmergencyAlerts.ts'
import { useFilesLeftOut } from './useFilesLeftOut.ts'

type ShellNoticesProps = Pick<ShellProps, 'admin' | 'lines' | 'onNavigate'>

function TextingPauseBanner() {
  // Read at once too, as a pause may have begun before this banner appeared, and its event is then
  // already over.
  const [resumesAt, setResumesAt] = useState(() => currentTextingPause())
  useLiveRefresh(() => setResumesAt(currentTextingPause()), { pageEvents: [TEXTING_PAUSED_EVENT] })
  if (resumesAt === null) return null
  const { title, body } = textingPausedNotice(resumesAt)
  return <Banner title={title}>{body}</Banner>
}

/** What concerns the whole practice rather than one page, most urgent first. */
export function ShellNotices({ admin, lines, onNavigate }: ShellNoticesProps) {
  const { alerts, dismiss } = useEmergencyAlerts()
  useFilesLeftOut()
  // The banner gives way when the server owns the system rows of the to-dos, so the pause isn't
  // told twice.
  const limitsAreTodos = serverOwnsSystemRows(usePracticeTodos())
  return (
    <>
      {alerts.map(({ key, name, lineId, code }) => (
        <Banner key={key} tone="urgent" onDismiss={() => dismiss(key)}>
          <strong>{emergencyAlertText(name, lines.find(({ id }) => id === lineId)?.display_name, code)}</strong>
        </Banner>
      ))}
      {!limitsAreTodos && <TextingPauseBanner />}
      <PartGuard label="The 911 location check">
        <EmergencySetup admin={admin} lines={lines} onNavigate={onNavigate} />
      </PartGuard>
    </>
  )
}
