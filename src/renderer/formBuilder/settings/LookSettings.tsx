/*
 * Edits a form's look: the practice's or its own, the submit button, and what is shown around the
 * form. Whether the form has its own look is read from the theme, and that decides between a
 * single button colour and the full theme editor. Theme and spec edits both end in onDoc, each
 * replacing its own part of the document. The show switches mix the theme's choices with defaults
 * taken from the form row, the brand settings and the logo.
 */
import type { FormSettingsProps } from '#renderer/formBuilder/page/panelProps.ts'
import { setSubmitLabel } from '#renderer/formspec/edit/builderDocument.ts'
import { formButtonColor } from '#renderer/formspec/edit/formSharing.ts'
import { hasCustomLook } from '#renderer/formspec/look/pageChrome.ts'
import type { FormSpec, ThemeSpec } from '#shared/formspec/formSpec.ts'
import { DEFAULT_SUBMIT_LABEL, submitButtonLabel } from '#shared/formspec/subscribe.ts'
import { dots } from '#shared/values/words.ts'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ChoiceField, ColorField, SwitchField, TextField } from '#ui/panel/PanelFields.tsx'

import { endOwnLook, ownLookSummary, setThemeValue, startOwnLook } from './formLook.ts'
import { setInlineSubmit } from './formSettings.ts'
import { setShow, SHOW_ITEMS, showState, showSummary, type ShowDefaults } from './showSwitches.ts'
import { ThemeEditor } from './ThemeEditor.tsx'

type LookSettingsProps = Pick<
  FormSettingsProps,
  'form' | 'doc' | 'onDoc' | 'practiceName' | 'logoUrl' | 'practiceColor' | 'poweredBy'
>

export const lookSettingsSummary = (theme: ThemeSpec): string =>
  dots(hasCustomLook(theme) ? ownLookSummary(theme) : 'Practice look', showSummary(theme))

export function LookSettings({ form, doc, onDoc, practiceName, logoUrl, practiceColor, poweredBy }: LookSettingsProps) {
  const { spec, theme } = doc
  const isOwn = hasCustomLook(theme)
  // This setter and the next both start from the doc of this render and swap one part, leaving the
  // name and the other part as they are.
  const onTheme = (next: ThemeSpec) => onDoc({ ...doc, theme: next })
  const onSpec = (next: FormSpec) => onDoc({ ...doc, spec: next })
  // The default label shows as an empty field with a placeholder, and emptying the field stores
  // the default again, so this field never leaves the label blank. Other text is stored untrimmed;
  // otherwise a space typed between two words would vanish at once.
  const label = spec.submission.submit_label
  // What applies where the theme makes no choice. A missing poweredBy counts as on, since only an
  // explicit false turns it off, and an empty logo address counts as no logo.
  const defaults = {
    practiceBranding: form.show_practice_branding,
    poweredBy: poweredBy?.on !== false,
    hipaaBadge: form.show_hipaa_badge,
    hasLogo: !!logoUrl,
    practiceName,
  }
  return (
    <>
      <ChoiceField
        label="Look"
        hint={
          isOwn
            ? 'Going back to the practice look drops this form’s own colours, font and sizes.'
            : 'Your practice’s colour and Kivo’s client look.'
        }
        options={[
          { value: 'practice', label: 'Practice look' },
          { value: 'own', label: 'Own look' },
        ]}
        value={isOwn ? 'own' : 'practice'}
        onChange={(next) => {
          // Acts only when the choice really changes. Without this test, picking 'own' on a form
          // that already has its own look would run endOwnLook and drop its colours, font and
          // sizes.
          if ((next === 'own') !== isOwn) onTheme(isOwn ? endOwnLook(theme) : startOwnLook(theme))
        }}
      />
      <TextField
        label="Button words"
        maxLength={80}
        placeholder={submitButtonLabel(setSubmitLabel(spec, DEFAULT_SUBMIT_LABEL))}
        value={label.trim() === DEFAULT_SUBMIT_LABEL ? '' : label}
        onChange={(text) => onSpec(setSubmitLabel(spec, text.trim() ? text : DEFAULT_SUBMIT_LABEL))}
      />
      {!isOwn && (
        <ColorField
          label="Button colour"
          hint="Default: your practice colour."
          standard={practiceColor}
          value={formButtonColor(theme) ?? undefined}
          onChange={(color) => onTheme(setThemeValue(theme, 'button.color', color))}
        />
      )}
      <SwitchField
        label="Button beside the last field"
        checked={spec.submission.inline_submit === true}
        onChange={(on) => onSpec(setInlineSubmit(spec, on))}
      />
      {isOwn && <ThemeEditor theme={theme} onTheme={onTheme} practiceColor={practiceColor} />}
      <h4>Show on the form</h4>
      <ShowSwitches theme={theme} onTheme={onTheme} defaults={defaults} />
      <Hint>Changes here reach clients when you publish.</Hint>
    </>
  )
}

interface ShowSwitchesProps {
  theme: ThemeSpec
  onTheme: (theme: ThemeSpec) => void
  defaults: ShowDefaults
}

/**
 * Draws one switch for each entry of SHOW_ITEMS, with showState giving its position and the words
 * below it. Nothing is kept here; a change goes out as a new theme.
 */
function ShowSwitches({ theme, onTheme, defaults }: ShowSwitchesProps) {
  return SHOW_ITEMS.map(({ value: key, label }) => {
    const { on, chosen, note, offer } = showState(theme, key, defaults)
    // true or false is a choice made for this form, while undefined takes that choice back so that
    // the default applies again.
    const set = (choice: boolean | undefined) => onTheme(setShow(theme, key, choice))
    // Only the kivo_branding switch offers a way back to the default, and only after a choice was
    // made; before that it already follows the brand settings.
    const follows = key === 'kivo_branding' && chosen
    return (
      <SwitchField
        key={key}
        label={label}
        hint={
          (note || offer || follows) && (
            <>
              {note} {offer && <LinkButton onClick={() => set(true)}>{offer}</LinkButton>}
              {follows && <LinkButton onClick={() => set(undefined)}>Follow Settings › Brand</LinkButton>}
            </>
          )
        }
        checked={on}
        onChange={set}
      />
    )
  })
}
