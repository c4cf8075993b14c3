/*
 * Lays out the brand settings beside a live preview. The typed name, the colour and the caller ID
 * are held here, since the rows that edit them and the preview that draws them are siblings: rows
 * report upward through callbacks, and the preview follows on the next render. A saved logo or
 * colour is written into the settings snapshot, while a typed name stays in local state and is
 * saved by its own row.
 */
import { useState, type CSSProperties } from 'react'

import { Column } from '#renderer/account/settings/SectionLayout.tsx'
import type { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { PhonePreview } from '#renderer/practice/callerId/PhonePreview.tsx'
import { PracticeCallerId } from '#renderer/practice/callerId/PracticeCallerId.tsx'
import { useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import type { SettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import './brand.css'
import { ClientNameRow } from './ClientNameRow.tsx'
import { ClientPreview, type PreviewKind } from './ClientPreview.tsx'
import { ColorRow } from './ColorRow.tsx'
import { LogoRow } from './LogoRow.tsx'
import { PoweredByGroup } from './PoweredByGroup.tsx'
import { useBrandColor } from './useBrandColor.ts'

const PREVIEWS: readonly { value: PreviewKind | 'phone'; label: string }[] = [
  { value: 'form', label: 'Form' },
  { value: 'booking', label: 'Booking' },
  { value: 'email', label: 'Email' },
  { value: 'phone', label: 'Phone call' },
]

interface BrandEditorProps {
  practice: SettingsSnapshot['practice']
  snapshot: ReturnType<typeof useSettingsSnapshot>
  lines: readonly LineRecord[]
}

export function BrandEditor({ practice, snapshot, lines }: BrandEditorProps) {
  const business = useBusinessDetails()
  // Starts as null and not as '', so that a display name which loads later can still show through.
  const [typedName, setTypedName] = useState<string | null>(null)
  const [preview, setPreview] = useState<PreviewKind | 'phone'>('form')
  const [callerId, setCallerId] = useState<string | null>(null)
  // Merges into the snapshot as it is at that moment. Spreading the `practice` prop instead could
  // put back an old logo when a colour and a logo finish saving close together.
  const changePractice = (changes: Partial<typeof practice>) =>
    snapshot.set((current) => ({ ...current, practice: { ...current.practice, ...changes } }))
  const color = useBrandColor(practice.brand_color, (brand_color) => changePractice({ brand_color }))

  // Uses `||` and not `??`, so a legal name of only spaces trims to nothing and the organization
  // name is tried next.
  const otherwise = business.data?.legal_name?.trim() || practice.organization_name || 'Your practice'
  // A cleared field is '' and not null, so the stored display name does not come back: emptying
  // the field over "Willow" previews `otherwise`, which is also what clients see once the empty
  // name is saved.
  const name = (typedName ?? business.data?.display_name ?? '').trim() || otherwise
  const logo = practice.organization_logo_url
  // The first line whose number isn't toll-free. It is undefined when there is none, and the phone
  // preview then shows words in its place.
  const number = lines.find((line) => line.telnyx_number && !isTollFreeE164(line.telnyx_number))?.telnyx_number

  return (
    <div className="kivo-brand">
      <Column>
        <SettingsSection>
          <LogoRow
            name={name}
            color={color.shown}
            url={logo}
            onChanged={(url) => changePractice({ organization_logo_url: url })}
            onUnknown={snapshot.reload}
          />
          <ClientNameRow from={business} typed={typedName} onTyped={setTypedName} placeholder={otherwise} />
        </SettingsSection>
        <PracticeCallerId
          practiceName={name}
          onValue={(value, changed) => {
            setCallerId(value)
            // Only an unsaved change brings the phone tab forward. Other reports, such as the one
            // after a cancel, leave the tab that the user chose.
            if (changed) setPreview('phone')
          }}
        />
        <SettingsSection title="Brand colour" description="Used for buttons and selected choices.">
          <ColorRow color={color} />
        </SettingsSection>
      </Column>
      <div className="kivo-brand__preview">
        <strong>Preview</strong>
        <TabBar aria-label="Preview" items={PREVIEWS} value={preview} onChange={setPreview} />
        <div className="kivo-brand__stage" style={{ '--kivo-brand-color': color.shown } as CSSProperties}>
          {preview === 'phone' ? (
            <PhonePreview number={number ? formatPhone(number) : 'Your number'} name={callerId} />
          ) : (
            <ClientPreview kind={preview} name={name} logo={logo} />
          )}
        </div>
      </div>
      <PoweredByGroup />
    </div>
  )
}
