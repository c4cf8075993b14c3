/*
 * Lists the settings for the search, with group name and address, from the catalogue. The e-mail
 * items depend on the cached snapshot, which is fetched in the background; if that changes the
 * answer, the search queries are reloaded.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { fetchSettingsSnapshot, SNAPSHOT_KEY } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { queryClient, reloadQueries } from '#renderer/data/reading/queryClient.ts'
import { SEARCH_KEY } from '#renderer/frame/search/searchKey.ts'
import type { SearchData } from '#renderer/frame/shell/feature.ts'

import { ITEMS, settingsPath } from './settingsCatalogue.ts'
import { groupOfSection } from './settingsSpine.ts'

/**
 * A snapshot that hasn't been read counts as off.
 */
const isEmailOn = () =>
  queryClient.getQueryData<Awaited<ReturnType<typeof fetchSettingsSnapshot>>>(SNAPSHOT_KEY)?.flags.email_enabled ===
  true

export function searchedSettings(admin: boolean): Pick<SearchData, 'settings'> {
  if (!kivoConfig.practiceScope) return { settings: [] }
  // Taken before the fetch, to compare afterwards: a reload without a difference would bring
  // nothing new and could repeat itself without end.
  const emailOn = isEmailOn()
  // Only the e-mail sections depend on the service, so the others don't wait for it.
  void queryClient
    .prefetchQuery({ queryKey: SNAPSHOT_KEY, queryFn: fetchSettingsSnapshot, retry: false })
    .then(async () => isEmailOn() !== emailOn && reloadQueries(SEARCH_KEY))
  return {
    settings: ITEMS.filter(({ needs }) => (needs !== 'admin' || admin) && (needs !== 'email' || emailOn)).map(
      ({ key, label, terms }) => ({ key, label, group: groupOfSection(key).label, terms, path: settingsPath(key) }),
    ),
  }
}
