/*
 * Draws the switch for link previews along with the explanation of how pages are read. It holds no
 * state: `on` comes from the parent, and a flip is only reported through `onChange`, so the switch
 * moves once the parent passes the new value.
 */
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

const EXPLAIN =
  'Show a picture and title for links in texts and team chat. Pages are read without your sign-ins or cookies; phones read them through Kivo’s server, so the site never sees the phone. Links from numbers you don’t know load only when someone asks. Secure chat links are never read.'

interface LinkPreviewsCardProps {
  on: boolean
  canEdit: boolean
  onChange: (on: boolean) => void
}

export const LinkPreviewsCard = ({ on, canEdit, onChange }: LinkPreviewsCardProps) => (
  <SettingsSection>
    <SwitchRow label="Link previews" description={EXPLAIN} checked={on} disabled={!canEdit} onChange={onChange} />
  </SettingsSection>
)
