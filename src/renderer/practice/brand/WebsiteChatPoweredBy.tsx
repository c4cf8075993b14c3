import { useEffect, useEffectEvent } from 'react'

import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'

import { usePoweredBy } from './usePoweredBy.ts'

interface WebsiteChatPoweredByProps {
  /** The chat's own choice, which counts while the practice has none. */
  chatValue: boolean | undefined
  disabled?: boolean
  /** Hears what the switch shows, for the chat's preview. */
  onValue?: (on: boolean) => void
}

/** The practice's setting for website chat, among the looks of the chat. */
export function WebsiteChatPoweredBy({ chatValue = true, disabled = false, onValue }: WebsiteChatPoweredByProps) {
  const { value, set, error } = usePoweredBy()
  const on = value?.website_chat ?? chatValue
  const tell = useEffectEvent((shown: boolean) => onValue?.(shown))
  useEffect(() => tell(on), [on])

  return (
    <>
      <SwitchRow
        label="Show “Powered by Kivo”"
        name="Show Powered by Kivo"
        checked={on}
        disabled={disabled || !value}
        onChange={(next) => set('website_chat', next)}
      />
      <ErrorLine>{error}</ErrorLine>
    </>
  )
}
