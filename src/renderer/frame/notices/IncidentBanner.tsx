/*
 * Polls for a service notice every five minutes and shows it as a banner.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { MINUTE_MS, timeLabel } from '#shared/time/day.ts'
import { Banner } from '#ui/Banner.tsx'

const EVERY_MS = 5 * MINUTE_MS

const useStatusNotice = () =>
  useLoad({ key: ['help', 'notice'], load: () => window.kivo.help.notice(), live: { pollMs: EVERY_MS } }).data ?? null

/** Stays for as long as the service reports an incident. */
export function IncidentBanner() {
  const notice = useStatusNotice()
  if (!notice) return null
  // The start is left out when its label is empty; with an empty body, trimming removes the space
  // before it.
  const started = timeLabel(Date.parse(notice.started_at))
  return <Banner title={notice.title}>{`${notice.body}${started && ` Started ${started}.`}`.trim()}</Banner>
}
