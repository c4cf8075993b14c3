import { useEffect, useRef, useState } from 'react'

import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { INBOX_ROWS, SUBMISSION_STATUSES, type FormsInboxRow, type SubmissionStatus } from '#shared/forms/formsInbox.ts'

const KEY = ['forms', 'inbox'] as const

export const reloadInbox = () => reloadQueries(KEY)

/** What is stored stays readable when the sync fails, and the main process has logged why. */
export const syncInbox = () =>
  window.kivo.formsInbox
    .sync()
    .catch(() => {})
    .then(reloadInbox)

/** What this computer has stored. Opening the screen also asks the service for news. */
export function useInbox() {
  const most = useRef(INBOX_ROWS)
  const load = useLoad({
    key: KEY,
    load: async () => {
      const asked = most.current
      const [state, rows] = await Promise.all([window.kivo.formsInbox.state(), window.kivo.formsInbox.list(asked)])
      /** The statuses of which this computer may hold older submissions. */
      const cut = SUBMISSION_STATUSES.filter((status) => rows.filter((row) => row.status === status).length >= asked)
      return { state, rows, cut }
    },
    live: { subscribe: (changed) => window.kivo.formsInbox.onChange(changed) },
  })

  const [synced, setSynced] = useState(false)
  useEffect(() => {
    void syncInbox().then(() => setSynced(true))
  }, [])

  const changeRows = (change: (rows: FormsInboxRow[]) => FormsInboxRow[]) =>
    load.set(({ rows, ...rest }) => ({ ...rest, rows: change(rows) }))
  const showStatus = (ids: string[], status: SubmissionStatus) =>
    changeRows((rows) => rows.map((row) => (ids.includes(row.submission_id) ? { ...row, status } : row)))

  async function setStatus(ids: string[], status: SubmissionStatus): Promise<void> {
    await window.kivo.formsInbox.setStatus(ids, status)
    showStatus(ids, status)
  }

  /** For a row that has folded away: it would flash back if the list waited for the answer. */
  async function commitDone(ids: string[]): Promise<void> {
    showStatus(ids, 'done')
    await window.kivo.formsInbox.setStatus(ids, 'done').finally(() => void reloadInbox())
  }

  async function showOlder(): Promise<void> {
    most.current *= 2
    await load.reload()
  }

  async function remove(ids: string[]): Promise<void> {
    await window.kivo.formsInbox.remove(ids)
    changeRows((rows) => rows.filter((row) => !ids.includes(row.submission_id)))
  }

  // What is stored here reads well also while the service can't be reached.
  const state = load.data?.state
  const current = {
    ...load,
    stale: load.stale || state?.unreachable === true,
    filling: state?.readsHistory === true,
    reload: syncInbox,
  }
  return { load: current, synced, showOlder, setStatus, commitDone, remove }
}

export type Inbox = ReturnType<typeof useInbox>
