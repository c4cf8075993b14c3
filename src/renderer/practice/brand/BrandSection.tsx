/*
 * Shows the brand settings to admins and a notice to everyone else. The admin check sits outside
 * the component that reads the snapshot, because a hook can't be called conditionally and this way
 * the read starts for admins only. That one snapshot object fills the editor and takes its saved
 * changes back.
 */
import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { AdminOnly } from '#renderer/practice/AdminOnly.tsx'

import { BrandEditor } from './BrandEditor.tsx'

const HEAD = { title: 'Brand', sub: 'The default for every form, your booking page, packets, secure chat and emails.' }

export const BrandSection = ({ admin, lines }: SectionProps) =>
  admin ? <Brand lines={lines} /> : <AdminOnly {...HEAD} />

/** Nothing can be edited before the read: a practice with a logo would seem to have none. */
function Brand({ lines }: Pick<SectionProps, 'lines'>) {
  const snapshot = useSettingsSnapshot()
  return (
    <SectionLayout {...HEAD} wide>
      <Loaded from={snapshot} what="brand settings">
        {({ practice }) => <BrandEditor practice={practice} snapshot={snapshot} lines={lines} />}
      </Loaded>
    </SectionLayout>
  )
}
