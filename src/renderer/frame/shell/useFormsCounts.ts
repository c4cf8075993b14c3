import { useLoad } from '#renderer/data/reading/useLoad.ts'

async function readCounts() {
  const { newCount, unopened, keys } = await window.kivo.formsInbox.state()
  return { newCount, unopened, isShut: keys === 'waiting' || keys === 'not_linked' }
}

/** What waits in the forms inbox. A form that doesn't open here waits, too. */
export function useFormsCounts(enabled: boolean) {
  const { data } = useLoad({
    key: ['forms', 'newCount'],
    load: readCounts,
    live: { subscribe: (changed) => window.kivo.formsInbox.onChange(changed), pollMs: false },
    enabled,
  })
  const counts = enabled ? data : undefined
  return {
    /** Undefined until the inbox has told. */
    inbox: counts && counts.newCount + counts.unopened,
    newForms: counts?.newCount ?? 0,
    unopened: counts?.unopened ?? 0,
    /** This computer lacks the key, so nobody here knows what has come in. */
    isShut: counts?.isShut ?? false,
    isKnown: !enabled || counts !== undefined,
  }
}
