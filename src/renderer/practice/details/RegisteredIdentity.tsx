/*
 * Lists the registered legal name, business type, tax ID and address as read-only rows, closing
 * with the support address to write to for changes. It keeps no state and saves nothing: each
 * value is worked out from `details` on render, and a blank one becomes a dash.
 */
import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import {
  einOnFile,
  entityTypeLabel,
  formatAddressLine,
  maskEin,
  type BusinessDetails,
} from '#shared/practice/businessDetails.ts'
import { Hint } from '#ui/Hint.tsx'
import { BadgeCheckIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

/** What the carriers have registered, which only support can change. */
export function RegisteredIdentity({ details }: { details: BusinessDetails }) {
  // Masked before it goes into the markup, so the full number isn't rendered. The spoken label
  // takes the last four characters of the masked text, and so depends on `maskEin` leaving those
  // readable.
  const ein = maskEin(einOnFile(details))
  return (
    <SettingsSection>
      <SettingsRow label="Legal name" value={details.legal_name?.trim() || '—'} />
      <SettingsRow label="Business type" value={entityTypeLabel(details.entity_type) || '—'} />
      <SettingsRow
        label="Tax ID (EIN)"
        value={
          ein ? (
            <span role="img" aria-label={`Tax ID ending in ${ein.slice(-4)}`}>
              {ein}
            </span>
          ) : (
            '—'
          )
        }
      />
      <SettingsRow label="Address" value={formatAddressLine(details) || '—'} />
      <CardBody>
        <Hint icon={<BadgeCheckIcon size={16} />}>
          Registered with the carriers. Email {kivoConfig.supportEmail} to change.
        </Hint>
      </CardBody>
    </SettingsSection>
  )
}
