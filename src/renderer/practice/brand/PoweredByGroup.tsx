/*
 * Draws one switch for each place where the line that names Kivo can show, and saves a switch when
 * it is flipped. A place nobody has decided on shows as on. Until the choices load, the switches
 * are on but disabled, so nobody can change a value that isn't known yet.
 */
import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { PLACES, POWERED_BY_PLACES } from '#shared/practice/poweredBy.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { usePoweredBy } from './usePoweredBy.ts'

export function PoweredByGroup() {
  const { value, set, error } = usePoweredBy()
  return (
    <SettingsSection
      title="Show “Powered by Kivo”"
      description="Choose where it shows. It tells clients a secure, trusted service handles their information."
    >
      {PLACES.map((place) => (
        <SwitchRow
          key={place}
          label={POWERED_BY_PLACES[place]}
          checked={value?.[place] ?? true}
          disabled={!value}
          onChange={(on) => set(place, on)}
        />
      ))}
      {error && (
        <CardBody>
          <ErrorLine>{error}</ErrorLine>
        </CardBody>
      )}
    </SettingsSection>
  )
}
