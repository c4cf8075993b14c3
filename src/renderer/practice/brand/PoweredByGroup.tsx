import { CardBody, ErrorLine } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import type { useSnapshot } from '#renderer/account/settings/useSnapshot.ts'
import { usePatched } from '#renderer/data/usePatched.ts'
import { isPoweredByPlace, POWERED_BY_PLACES, type PoweredBy } from '#shared/poweredBy.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

const PLACES = Object.keys(POWERED_BY_PLACES).filter(isPoweredByPlace)

/** Where clients see the line that names Kivo. */
export function PoweredByGroup({ snapshot }: { snapshot: ReturnType<typeof useSnapshot> }) {
  const saved = useSaved()
  const { value, patch, error } = usePatched<PoweredBy>(
    {
      data: snapshot.data?.practice.powered_by,
      reload: snapshot.reload,
      set: (next) =>
        snapshot.set((current) => {
          const { powered_by } = current.practice
          return {
            ...current,
            practice: { ...current.practice, powered_by: next instanceof Function ? next(powered_by) : next },
          }
        }),
    },
    async (change) => {
      const answer = await window.kivo.settings.setPoweredBy(change)
      return answer.ok ? undefined : answer
    },
    { failure: 'That couldn’t be saved. Try again.', inline: true },
  )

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
          onChange={async (on) => (await patch({ [place]: on })) && saved()}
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
