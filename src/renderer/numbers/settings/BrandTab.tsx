/*
 * Lets the practice choose its brand colour and shows it in a mock chat. The tab owns both the
 * settings snapshot and the state of the colour, because the status in the head and the columns
 * below need the same one. A saved colour is written into the snapshot, so what reads it there
 * agrees with the picker.
 */
import './brandTab.css'
import { useState, type CSSProperties } from 'react'

import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { initialsOf } from '#renderer/practice/brand/brandMark.ts'
import { ColorRow } from '#renderer/practice/brand/ColorRow.tsx'
import { useBrandColor, type BrandColor } from '#renderer/practice/brand/useBrandColor.ts'
import type { SettingsSnapshot } from '#shared/account/settingsSnapshot.ts'
import { CheckIcon, SendIcon } from '#ui/icons/icons.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

/** The practice's colour on everything that clients see. */
export function BrandTab() {
  const snapshot = useSettingsSnapshot()
  // The status alone can say 'saved' when nothing was changed here. The tick needs both, so merely
  // opening the tab doesn't claim a save.
  const [wasSaved, setWasSaved] = useState(false)
  // Runs before the snapshot has loaded, as a hook can't wait inside `Loaded`, and gets null until
  // then. Both levels are copied on a save, so the practice's other fields stay.
  const color = useBrandColor(snapshot.data?.practice.brand_color ?? null, (brand_color) => {
    setWasSaved(true)
    snapshot.set((now) => ({ ...now, practice: { ...now.practice, brand_color } }))
  })
  // The status element is there from the start and only its content changes, since screen readers
  // announce changes within a live region that already exists.
  return (
    <>
      <div className="kivo-brand-tab__head">
        <div>
          <h2>Brand</h2>
          <p>Your colour on everything clients see: secure chat, forms, booking, packets and emails.</p>
        </div>
        <span role="status">
          {color.status === 'saving' && 'Saving…'}
          {color.status === 'saved' && wasSaved && (
            <>
              <CheckIcon size={14} /> Saved
            </>
          )}
        </span>
      </div>
      <Loaded from={snapshot} what="the brand colour">
        {({ practice }) => <BrandColumns color={color} practice={practice} />}
      </Loaded>
    </>
  )
}

interface BrandColumnsProps {
  color: BrandColor
  practice: SettingsSnapshot['practice']
}

function BrandColumns({ color, practice }: BrandColumnsProps) {
  // An empty name falls back too, not just a missing one, so the initials in the preview have a
  // text to come from.
  const name = practice.organization_name || 'Your practice'
  // The preview takes `color.shown` through a CSS variable, and the cast is needed because
  // `CSSProperties` doesn't know custom properties. `aria-hidden` keeps the made-up chat from
  // being read out as a real one.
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
          <div className="kivo-flow-row">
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
