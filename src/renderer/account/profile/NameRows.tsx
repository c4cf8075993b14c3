/*
 * Edits a first and last name in two fields that are saved as one record. Each keystroke goes
 * through edit, which keeps the raw text for the fields and passes a trimmed copy to the saver, or
 * discards when no first name is left. A save that succeeds reaches the parent through onSaved.
 */
import './nameRows.css'
import { Input } from 'antd'
import { useMemo, useState, type ReactNode } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

const MAX_NAME_LENGTH = 60

interface Name {
  first_name: string
  last_name: string
}

export function NameRows({ first, last, onSaved }: { first: string; last: string; onSaved: (name: Name) => void }) {
  const saved = useSaved()
  // As typed: the saver only ever holds a trimmed name that can be saved.
  const [typed, setTyped] = useState<Name | null>(null)
  const saver = useSaver<Name>({
    name: 'Your name',
    key: 'profile name',
    saved: useMemo(() => ({ first_name: first, last_name: last }), [first, last]),
    failure: 'Couldn’t save your name.',
    // The steps after the await run only when the update succeeds, so a failed save announces
    // nothing. The outer trim handles an empty last name: 'Ana' and '' give 'Ana ', sent as 'Ana'.
    save: async (name) => {
      await window.kivo.me.update({ ...name, display_name: `${name.first_name} ${name.last_name}`.trim() })
      onSaved(name)
      tellPages('kivo-session-refresh', null)
      saved()
    },
  })
  // Typed text wins over the saver's trimmed value, or the space in 'Mary Ann' would vanish as
  // soon as it is typed.
  const shown = typed ?? saver.value

  function edit(next: Name) {
    setTyped(next)
    const trimmed = { first_name: next.first_name.trim(), last_name: next.last_name.trim() }
    if (trimmed.first_name) saver.change(trimmed)
    else saver.discard()
  }

  // Called as a function, not rendered as a component: a component type created on each render
  // would remount the input and lose its focus.
  const row = (label: string, field: keyof Name, problem: ReactNode) => (
    <SettingsRow
      label={label}
      description={problem && <ErrorLine>{problem}</ErrorLine>}
      control={
        <Input
          className="kivo-name-rows__field"
          aria-label={label}
          maxLength={MAX_NAME_LENGTH}
          value={shown[field]}
          onChange={({ target }) => edit({ ...shown, [field]: target.value })}
        />
      }
    />
  )
  const failure = saver.failure && (
    <>
      {saver.failure.text} <LinkButton onClick={() => void saver.flush()}>Try again</LinkButton>
    </>
  )

  return (
    <>
      {row('First name', 'first_name', typed?.first_name.trim() === '' && 'Add a first name to save.')}
      {row('Last name', 'last_name', failure)}
    </>
  )
}
