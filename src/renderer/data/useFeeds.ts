import { useLoad, type Load } from './useLoad.ts'

type Marked = Pick<Load<unknown>, 'stale' | 'reload'>

/**
 * Whether clients may have written or called without this computer knowing, because a line's feed can't be read. What is
 * stored here loads all the same, so a list of it doesn't notice by itself.
 */
export function useFeeds() {
  const { data } = useLoad({
    key: ['lines', 'behind'],
    load: () => window.kivo.lineSync.isBehind(),
    live: { signals: ['feeds'] },
  })
  const isBehind = data === true
  const readAgain = async () => void (await window.kivo.lineSync.syncAll())
  return {
    isBehind,
    readAgain,
    /** Marks what was read from here as out of date meanwhile. */
    mark: <L extends Marked>(load: L): L =>
      isBehind ? { ...load, stale: true, reload: () => readAgain().then(load.reload) } : load,
  }
}
