/*
 * Lists the latest runs of one automation, or a single line saying why there are none to list.
 * useRuns does the loading and is called by the parent, which passes the result in and can reload
 * it. emptyText decides between the line and the list, and each run's summary supplies its text
 * and the tone that picks its icon.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { AlertCircleIcon, CheckIcon, MinusIcon } from '#ui/icons/icons.ts'
import { useNow } from '#ui/useNow.ts'

import { runSummary, runTime } from './runWords.ts'

const ICONS = { ok: CheckIcon, failed: AlertCircleIcon, partial: MinusIcon }

/**
 * Asks for nothing until the automation is on the server.
 */
export const useRuns = (flowId: string, onServer: boolean) =>
  useLoad({
    key: ['automations', 'runs', flowId],
    enabled: onServer,
    load: () => window.kivo.formsAutomations.runs(flowId),
  })

interface RecentRunsProps {
  onServer: boolean
  runs: ReturnType<typeof useRuns>
}

/**
 * Null means that there are runs to list. The order matters: a 403 is looked for before the
 * general failure, so someone without the right to see runs is told so instead of reading that
 * they aren't available yet.
 */
function emptyText({ onServer, runs: { data, loading, failed, error } }: RecentRunsProps): string | null {
  if (!onServer) return 'Runs show here after it’s saved and turned on.'
  if (loading) return 'Loading…'
  if (parseApiError(error)?.status === 403) return 'Only owners and admins can see run history.'
  if (failed || !data?.available) return 'Recent runs aren’t available yet.'
  return data.runs.length === 0 ? 'No runs yet. They show here when someone sends the form.' : null
}

export function RecentRuns(props: RecentRunsProps) {
  // The same moment is used for each row, so their times agree with one another.
  const now = useNow().getTime()
  const empty = emptyText(props)
  return (
    <section className="kivo-card kivo-automation-editor__card" aria-label="Recent runs">
      <h2 className="kivo-text-heading">Recent runs</h2>
      {empty ? (
        <p className="kivo-text-quiet">{empty}</p>
      ) : (
        <ul className="kivo-automation-editor__lines">
          {props.runs.data?.runs.map((run) => {
            const { tone, text } = runSummary(run)
            const Icon = ICONS[tone]
            return (
              <li key={run.run_id} data-tone={tone}>
                <Icon size={16} />
                <span>
                  {run.contact_label ?? 'Someone'}
                  <small>{text}</small>
                </span>
                <time>{runTime(run.started_at, now)}</time>
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}
