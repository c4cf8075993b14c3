import type { Load } from '#renderer/data/reading/useLoad.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

/** Stands in for a row whose value hasn't been read, so that a failed read never looks like "off" or "none". */
export const UnreadRow = ({ label, from }: { label: string; from: Pick<Load<unknown>, 'failed' | 'reload'> }) => (
  <SettingsRow
    label={label}
    description={from.failed ? <span role="alert">Couldn’t load this.</span> : 'Loading…'}
    control={from.failed && <LinkButton onClick={() => void from.reload()}>Try again</LinkButton>}
  />
)
