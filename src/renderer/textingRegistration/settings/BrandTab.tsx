/*
 * Shows the practice's brand colour for editing, beside a mock chat that takes on the colour as it
 * changes. BrandTab loads the settings snapshot and hands its practice to BrandColor, whose hook
 * works on the colour and reports a saved one through onSaved. That callback puts the colour back
 * into the snapshot, so the loaded settings and the picker agree without a reload. The "Saved"
 * note in the head is switched on through SavedContext.
 */
import './brandTab.css'
import { useState, type CSSProperties } from 'react'

import { SavedContext } from '#renderer/account/settings/useSaved.ts'
import { useSnapshot } from '#renderer/account/settings/useSnapshot.ts'
import { Loaded } from '#renderer/data/Loaded.tsx'
import { initialsOf } from '#renderer/practice/brand/brandMark.ts'
import { ColorRow } from '#renderer/practice/brand/ColorRow.tsx'
import { useBrandColor } from '#renderer/practice/brand/useBrandColor.ts'
import type { SettingsSnapshot } from '#shared/settingsSnapshot.ts'
import { CheckIcon, SendIcon } from '#ui/icons/icons.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

/** The practice's colour on everything that clients see. */
export function BrandTab() {
  const snapshot = useSnapshot()
  // Nothing here sets it back to false, so the note stays until the tab is unmounted.
  const [isSaved, setSaved] = useState(false)
  // The status element is rendered even while empty, because screen readers announce changes
  // inside a live region that is already there. SavedContext has to wrap Loaded for the controls
  // below to reach its callback.
  return (
    <>
      <div className="kivo-brand-tab__head">
        <div>
          <h2>Brand</h2>
          <p>Your colour on everything clients see: secure chat, forms, booking, packets and emails.</p>
        </div>
        <span role="status">
          {isSaved && (
            <>
              <CheckIcon size={14} /> Saved
            </>
          )}
        </span>
      </div>
      <SavedContext value={() => setSaved(true)}>
        <Loaded from={snapshot} what="the brand colour">
          {({ practice }) => (
            <BrandColor
              practice={practice}
              onSaved={(brand_color) => snapshot.set((now) => ({ ...now, practice: { ...now.practice, brand_color } }))}
            />
          )}
        </Loaded>
      </SavedContext>
    </>
  )
}

interface BrandColorProps {
  practice: SettingsSnapshot['practice']
  /**
   * Gets the saved colour. The parent copies the snapshot and its practice around it, so their
   * other fields stay as they are.
   */
  onSaved: (color: string) => void
}

function BrandColor({ practice, onSaved }: BrandColorProps) {
  const color = useBrandColor(practice.brand_color, onSaved)
  // With || an empty name falls back too, not just a missing one. The heading and the initials
  // both use the result.
  const name = practice.organization_name || 'Your practice'
  // The preview reads color.shown rather than practice.brand_color, so it can differ from the
  // stored colour. The cast is needed because CSSProperties has no key for a custom property.
  return (
    <div className="kivo-brand-tab__columns">
      <SettingsSection title="Brand colour" description="Used for buttons and selected choices.">
        <ColorRow color={color} />
      </SettingsSection>
      <div>
        <strong>Preview · secure chat</strong>
        {/* A picture: nothing in it works. */}
        <div
          className="kivo-brand-tab__phone"
          style={{ '--kivo-brand-color': color.shown } as CSSProperties}
          aria-hidden
        >
          <div className="kivo-brand-tab__chat-head">
            <span className="kivo-brand-tab__mark">{initialsOf(name)}</span>
            <span>
              <strong>{name}</strong>
              <br />
              Secure chat
            </span>
          </div>
          <p className="kivo-brand-tab__bubble">You can send your new insurance card here.</p>
          <p className="kivo-brand-tab__bubble" data-own>
            Here it is, thank you!
          </p>
          <div className="kivo-brand-tab__compose">
            Message
            <span className="kivo-brand-tab__mark">
              <SendIcon size={14} />
            </span>
          </div>
        </div>
      </div>
    </div>
  )
}
