/*
 * Shows the settings that belong to this installation: version and updates, appearance, and
 * opening at login. Appearance is read through a hook and written straight to the theme, with no
 * request or busy state. Opening at login is asked of the system and changed through an action, so
 * its row has to cope with a value that isn't there yet.
 */
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { UnreadRow } from '#renderer/account/settings/UnreadRow.tsx'
import { SETTING_FAILED } from '#renderer/account/settings/usePrefs.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { writeAppearance } from '#ui/theme/appearance.ts'
import { useAppearance } from '#ui/theme/useAppearance.ts'

import { UpdateRows } from './UpdateRows.tsx'

/**
 * The const assertion keeps the values as literal types, so the control's choices stay limited to
 * these strings instead of widening to string.
 */
export const APPEARANCES = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
] as const

export function AppCard() {
  const appearance = useAppearance()
  // The version is undefined until this load is done, and UpdateRows is rendered with it all the
  // same.
  const info = useLoad({ key: ['account', 'appInfo'], load: () => window.kivo.system.getAppInfo() })
  return (
    <SettingsSection title="This app">
      <UpdateRows version={info.data?.appVersion} />
      <SettingsRow
        label="Appearance"
        control={
          <SegmentedControl
            aria-label="Appearance"
            options={APPEARANCES}
            value={appearance}
            onChange={writeAppearance}
          />
        }
      />
      <OpenAtLoginRow />
    </SettingsSection>
  )
}

function OpenAtLoginRow() {
  const label = 'Open at login'
  const setting = useLoad({ key: ['account', 'openAtLogin'], load: () => window.kivo.system.getOpenAtLogin() })
  // The result of the change is put into the loaded setting, so the switch follows what the call
  // returned and not merely what was clicked.
  const change = useAction((on: boolean) => window.kivo.system.setOpenAtLogin(on), {
    failure: SETTING_FAILED,
    onDone: setting.set,
  })
  // Compared with undefined because false is a real answer, meaning off; a plain truth test would
  // hide the switch whenever the setting is off.
  if (setting.data === undefined) return <UnreadRow label={label} from={setting} />
  return (
    <SwitchRow
      label={label}
      description="Your line is ready for calls when you sign in to this computer."
      name="Open Kivo at login"
      checked={setting.data}
      onChange={change.run}
    />
  )
}
