/*
 * Edits how the chat looks on the website: logo, colour, bubble, teaser and the line that names
 * Kivo. Changes travel by two routes. Plain settings go out through save, while a logo upload or
 * removal is stored by its own call and its result is handed to apply. The switch for the Kivo
 * line reports its value to the parent through onPoweredBy, so the preview can follow it.
 */
import './look.css'
import { useState } from 'react'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { WebsiteChatPoweredBy } from '#renderer/practice/brand/WebsiteChatPoweredBy.tsx'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { normalizeBrandColor } from '#shared/practice/brand.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { ColorSwatch } from '#ui/panel/ColorSwatch.tsx'

import { FieldError, ListField, TextField, ToggleField } from './ChatFields.tsx'
import { POSITIONS, positionOf, SIZES, themeColorOf } from './chatLook.ts'
import { useChatSetup } from './chatSetup.ts'
import { UploadStatus } from './UploadParts.tsx'
import { useChatUpload } from './useChatUpload.ts'

interface LookProps {
  /** Applies what the service has already stored. */
  apply: (changes: ChatWidgetConfig) => void
  /** Hears whether the line that names Kivo shows. */
  onPoweredBy: (on: boolean) => void
}

export function Look({ apply, onPoweredBy }: LookProps) {
  const { config, save, readOnly } = useChatSetup()
  // One derived colour feeds both the swatch and the text field, so a pick in either shows in both
  // once the config holds it. The text field takes seven characters: the # and six digits, as in
  // #2FB5A8.
  const color = themeColorOf(config)
  // A missing or unknown bubble_size is shown as 'medium' without being saved; it is stored only
  // when someone picks a size. An emptied teaser is saved as null, which leaves the first message
  // to be shown in its place.
  return (
    <>
      <LogoField apply={apply} />
      <div className="kivo-look__color">
        <ColorSwatch
          className="kivo-look__swatch"
          label="Pick a colour"
          color={color}
          disabled={readOnly}
          onPick={(theme_color) => void save({ theme_color })}
        />
        <TextField
          field="theme_color"
          label="Colour"
          maxLength={7}
          value={color}
          check={(text) => (normalizeBrandColor(text) ? null : 'Use a colour like #2FB5A8.')}
          onSave={(theme_color) => save({ theme_color })}
        />
      </div>
      <div>
        <div className="kivo-look__bubble">
          <ListField
            label="Bubble position"
            options={POSITIONS}
            value={positionOf(config).value}
            onChange={(position) => save({ position })}
          />
          <ListField
            label="Bubble size"
            options={SIZES}
            value={SIZES.find(({ value }) => value === config.bubble_size)?.value ?? 'medium'}
            onChange={(bubble_size) => save({ bubble_size })}
          />
        </div>
        <FieldError keys={['position', 'bubble_size']} />
      </div>
      <TextField
        field="teaser_text"
        label="Teaser"
        maxLength={100}
        placeholder="Have a question? We can help."
        hint="Shown next to the bubble after a few seconds. Leave empty to show the first message."
        value={config.teaser_text}
        onSave={(teaser) => save({ teaser_text: teaser || null })}
      />
      <ToggleField field="bubble_pulse" label="Pulse the bubble" />
      <div className="kivo-look__row">
        <WebsiteChatPoweredBy chatValue={config.show_powered_by} disabled={readOnly} onValue={onPoweredBy} />
      </div>
    </>
  )
}

function LogoField({ apply }: Pick<LookProps, 'apply'>) {
  const { config, save, readOnly } = useChatSetup()
  const saved = useSaved()
  // The uploaded logo is stored by the time this callback runs, so its address goes to apply and
  // not through save.
  const upload = useChatUpload('logo', (logo_url) => apply({ logo_url }))
  // Holds the address that failed to load and not a plain flag. If "a.png" breaks, only "a.png" is
  // hidden; when the logo becomes "b.png" the two differ and the picture shows again with no
  // reset.
  const [brokenLogo, setBrokenLogo] = useState<string | null>(null)
  // During an upload the picture comes from the upload, and null is passed as the fallback so that
  // the old logo isn't offered as if it were the new one.
  const logo = upload.busy ? upload.pictureFor(null) : config.logo_url
  // Removes the logo by the dedicated call, or by an ordinary save where that call isn't
  // supported. Either way a failure ends as an error of this action, shown under the logo.
  const removal = useAction(
    async () => {
      const answer = await window.kivo.chatbot.removeLogo()
      // The save runs only when the answer says the call isn't supported. A failed save gives a
      // falsy result and doesn't throw, so the error is thrown here; without it useAction would go
      // on to onDone and report the logo as removed.
      if (!answer.supported && !(await save({ logo_url: null }))) throw new Error('AVATAR_REMOVE_FAILED')
      return answer
    },
    {
      check: ['receptionist', 'chat'],
      inline: true,
      failure: 'Couldn’t remove the logo. Try again.',
      onDone: (answer) => {
        // Only the supported route needs apply, since the other one went through save. The null
        // comes after the spread so that it wins over a logo_url in the returned config.
        if (answer.supported) apply({ ...answer.config, logo_url: null })
        saved()
      },
    },
  )

  return (
    <Labelled label="Logo">
      <div className="kivo-look__logo" aria-busy={upload.busy}>
        {logo && logo !== brokenLogo && <img src={logo} alt="Your logo" onError={() => setBrokenLogo(logo)} />}
        {upload.busy && <KivoLoader size={16} delay={false} decorative />}
        <RowEnd>
          <LinkButton
            label={config.logo_url ? 'Change the logo' : 'Upload a logo'}
            disabled={readOnly || upload.busy}
            onClick={upload.pick}
          >
            {upload.busy ? 'Uploading…' : config.logo_url ? 'Change' : 'Upload'}
          </LinkButton>
          {config.logo_url && !upload.busy && (
            <LinkButton
              label="Remove the logo"
              tone="urgent"
              disabled={readOnly || removal.busy}
              onClick={() => {
                // Clears the last upload's outcome first, so that a "Saved" or an error from it
                // doesn't stand beside the result of the removal.
                upload.clear()
                removal.run()
              }}
            >
              {removal.busy ? 'Removing…' : 'Remove'}
            </LinkButton>
          )}
        </RowEnd>
      </div>
      <UploadStatus upload={upload} />
      <ErrorLine>{removal.error}</ErrorLine>
      {readOnly && <Hint>Only owners and admins can change this.</Hint>}
      <FieldError keys={['logo_url']} />
    </Labelled>
  )
}
