import { useMemo } from 'react'

import { buildCallItems, type CallItem } from '#renderer/calls/model/callItems.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { samePhone } from '#shared/clients/phone.ts'

const MOST = 200

async function readCalls(phone: string) {
  const { calls, voicemails } = window.kivo
  return Promise.all([
    calls.listWith([phone], { limit: MOST }),
    // The calls are worth showing without their voicemails.
    voicemails.listWith([phone], { limit: MOST }).catch(() => []),
  ])
}

/** The calls with a number on any line, newest first, however many with others came since. */
export function useCallsWith(phone: string): readonly CallItem[] | undefined {
  const { data } = useLoad({
    key: ['calls', 'list', 'with', phone],
    load: () => readCalls(phone),
    live: { signals: ['calls', 'line'] },
  })
  return useMemo(() => data && buildCallItems(...data).filter((item) => samePhone(item.phone, phone)), [data, phone])
}
