import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** New submissions; nothing until the inbox has told. */
export function useFormsCounts(enabled: boolean): { inbox: number | undefined } {
  const { data } = useLoad({
    key: ['forms', 'newCount'],
    load: async () => (await window.kivo.formsInbox.state()).newCount,
    live: { subscribe: (changed) => window.kivo.formsInbox.onChange(changed), pollMs: false },
    enabled,
  })
  return { inbox: enabled ? (data ?? undefined) : undefined }
}
