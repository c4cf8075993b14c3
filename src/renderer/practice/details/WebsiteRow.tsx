/*
 * Edits the practice's website as a draft over the stored value. Leaving the field, pressing Enter
 * and leaving the page all go through `saveTyped`, which sends the draft only if it changes what
 * is stored. After a save the new value goes into the shared load and the draft is dropped.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { BUSINESS_SAVE_WORDS } from '#renderer/practice/useBusinessDetails.ts'
import { changedBusinessInfo, type BusinessDetails } from '#shared/practice/businessDetails.ts'
import { useBeforeLeaving } from '#ui/beforeLeaving.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

/** Saves when the field is left. Once the practice is registered, the website is fixed. */
export function WebsiteRow({ from }: { from: Load<BusinessDetails> }) {
  const saved = useSaved()
  // Null means untouched, so the stored website shows through. An empty string is a real draft:
  // someone has cleared the field.
  const [typed, setTyped] = useState<string | null>(null)
  const stored = from.data?.website ?? ''
  const save = useAction((website: string) => window.kivo.lines.saveBusinessInfo({ website }), {
    ...BUSINESS_SAVE_WORDS,
    check: from.reload,
    inline: true,
    onDone: (_nothing, website) => {
      from.set((current) => ({ ...current, website }))
      // Kept as typed, it would replace a colleague's later change when the page is left.
      setTyped((now) => (now?.trim() === website ? null : now))
      saved()
    },
  })

  // Returns the attempt's promise, which is what `useBeforeLeaving` receives. Blur and Enter
  // discard it, as errors are shown through `save.error`.
  function saveTyped() {
    if (typed === null || !from.data || from.data.brand_registered) return
    // Undefined means that the draft changes nothing. It is then dropped, and the field shows the
    // stored text again.
    const { website } = changedBusinessInfo(from.data, { website: typed })
    if (website !== undefined) return save.attempt(website)
    setTyped(null)
  }
  useBeforeLeaving(saveTyped)

  // This return has to stay below the hooks, since React needs them called in the same order on
  // every render, registered or not.
  if (from.data?.brand_registered)
    return <SettingsRow label="Website" description="Registered for texting." value={stored || 'None'} />
  return (
    <SettingsRow
      label="Website"
      description={save.error && <ErrorLine>{save.error}</ErrorLine>}
      control={
        <Input
          className="kivo-practice-details__select"
          aria-label="Website"
          placeholder="example.com"
          maxLength={200}
          disabled={!from.data}
          value={typed ?? stored}
          onChange={({ target }) => setTyped(target.value)}
          onBlur={() => void saveTyped()}
          onPressEnter={() => void saveTyped()}
        />
      }
    />
  )
}
