/*
 * Edits the name clients see and saves it on blur, on Enter or when the page is about to be left.
 * The typed text lives in the parent, which previews it; this row compares it with the loaded
 * details and sends it only if it differs. A finished save is written back into those details,
 * announced to other pages and followed by a caller ID reload.
 */
import { Input } from 'antd'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { reloadCallerId } from '#renderer/frame/practice/practiceContext.ts'
import { BUSINESS_SAVE_WORDS } from '#renderer/practice/useBusinessDetails.ts'
import { changedBusinessInfo, type BusinessDetails } from '#shared/practice/businessDetails.ts'
import { useBeforeLeaving } from '#ui/beforeLeaving.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

interface ClientNameRowProps {
  from: Load<BusinessDetails>
  /** Null until something is typed. */
  typed: string | null
  onTyped: (name: string) => void
  /** What clients see while the field is empty. */
  placeholder: string
}

/** Saved when the field is left: carriers get the name too, and must not get half of it. */
export function ClientNameRow({ from, typed, onTyped, placeholder }: ClientNameRowProps) {
  const saved = useSaved()
  const save = useAction((name: string | null) => window.kivo.lines.saveBusinessInfo({ display_name: name }), {
    ...BUSINESS_SAVE_WORDS,
    check: from.reload,
    inline: true,
    onDone: (_nothing, name) => {
      // Written back so that the next comparison finds no change. Without it, leaving the field
      // after a save with Enter would send the same name again.
      from.set((current) => ({ ...current, display_name: name }))
      tellPages('kivo-session-refresh', null)
      void reloadCallerId()
      saved()
    },
  })

  function saveTyped() {
    // Until the details have loaded there is no stored name to compare with, so nothing is sent.
    if (typed === null || !from.data) return
    const { display_name: name } = changedBusinessInfo(from.data, { display_name: typed.trim() || null })
    // Undefined means unchanged, while null is a real change that clears the name. The attempt is
    // returned so that the leaving hook gets its promise; blur and Enter drop it.
    if (name !== undefined) return save.attempt(name)
  }
  useBeforeLeaving(saveTyped)

  return (
    <SettingsRow
      label="Name clients see"
      description={
        <>
          Your legal name for billing and the BAA stays in Practice details.
          <ErrorLine>
            {save.error ?? (from.failed && 'The name couldn’t be loaded. Open this page again to try again.')}
          </ErrorLine>
        </>
      }
      control={
        <Input
          className="kivo-brand__name"
          aria-label="Name clients see"
          maxLength={100}
          placeholder={placeholder}
          disabled={!from.data}
          value={typed ?? from.data?.display_name ?? ''}
          onChange={({ target }) => onTyped(target.value)}
          onBlur={() => void saveTyped()}
          onPressEnter={() => void saveTyped()}
        />
      }
    />
  )
}
