/*
 * Shows whether the practice has signed its Business Associate Agreement, opens the PDF and leads
 * to the subprocessor list. The signing details come from the settings snapshot, while the current
 * version comes from the parent. Until the details are there, the card claims neither signed nor
 * unsigned: the tag is left out and an unread row takes the place of the agreement.
 */
import { UnreadRow } from '#renderer/account/settings/UnreadRow.tsx'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { DocumentIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { baaLine, isSigned } from './dataWords.ts'

interface BaaCardProps {
  /**
   * The version opened for a practice that hasn't signed yet. Null when the parent has none.
   */
  currentVersion: string | null
  /**
   * The parent swaps the whole section for the list, so this card is unmounted by it.
   */
  onOpenSubprocessors: () => void
}

export function BaaCard({ currentVersion, onOpenSubprocessors }: BaaCardProps) {
  const snapshot = useSettingsSnapshot()
  const compliance = snapshot.data?.compliance
  // Also false while the details are missing, so "not signed" may be shown only where compliance
  // itself is present, as the markup below checks.
  const signed = compliance !== undefined && isSigned(compliance)
  // Without a version, the service sends the one that the practice signed.
  const view = useAction(() => window.kivo.legal.openBaa(signed ? null : currentVersion), {
    check: null,
    inline: true,
    failure: 'Couldn’t open the agreement. Try again.',
  })
  // Can be missing even on a signed agreement; the label then reads "Signed" without a name.
  const signer = compliance?.signer_name

  return (
    <SettingsSection
      title="Business Associate Agreement"
      action={
        compliance && <StatusTag tone={signed ? 'tint' : 'attention'}>{signed ? 'Signed' : 'Not signed'}</StatusTag>
      }
    >
      <StaleNote from={snapshot} what="agreement details" />
      {compliance ? (
        <SettingsRow
          icon={<DocumentIcon size={20} />}
          label={!signed ? 'Not signed yet' : signer ? `Signed by ${signer}` : 'Signed'}
          description={
            <>
              {signed ? baaLine(compliance) : 'The practice owner signs it when setting up Kivo.'}
              <ErrorLine>{view.error}</ErrorLine>
            </>
          }
          control={
            <ActionButton busy={view.busy} onClick={() => view.run()}>
              {view.busy ? 'Opening…' : 'View PDF'}
            </ActionButton>
          }
        />
      ) : (
        <UnreadRow label="Your agreement" from={snapshot} />
      )}
      <SettingsRow
        label="Subprocessors"
        description="The companies that help run Kivo, and your BAA status with each"
        onClick={onOpenSubprocessors}
      />
    </SettingsSection>
  )
}
