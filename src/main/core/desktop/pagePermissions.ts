import type { ShellPage } from '#shell/api.ts'

// The browser never prompts: it grants what a page's policy allows and refuses the rest. Without a policy it would
// grant the camera and screen capture too.
const GRANTED = ['microphone', 'speaker-selection', 'clipboard-write']
const REFUSED = [
  'accelerometer',
  'camera',
  'clipboard-read',
  'compute-pressure',
  'display-capture',
  'fullscreen',
  'gamepad',
  'geolocation',
  'gyroscope',
  'hid',
  'idle-detection',
  'keyboard-map',
  'local-fonts',
  'magnetometer',
  'midi',
  'payment',
  'publickey-credentials-create',
  'publickey-credentials-get',
  'screen-wake-lock',
  'serial',
  'storage-access',
  'usb',
  'window-management',
  'xr-spatial-tracking',
]

/** The "Permissions-Policy" of the screens. Pages that are answered without one get nothing at all. */
export const SCREENS_PERMISSIONS = [
  ...GRANTED.map((name) => `${name}=(self)`),
  ...REFUSED.map((name) => `${name}=()`),
].join(', ')

/** The browser reports a refusal to the page's console alone, with the name worded freely: "The Clipboard API has been…" */
export function logRefusedPermissions(
  page: Pick<ShellPage, 'on'>,
  warn: (event: string, meta: Record<string, unknown>) => void,
): void {
  page.on('console', (_level, text) => {
    const [, words] = /^permissions policy violation: (.*)/.exec(text.toLowerCase()) ?? []
    if (words === undefined) return
    const permission = REFUSED.find((name) => words.includes(name.split('-')[0] ?? name)) ?? 'other'
    warn('permission_denied', { permission })
  })
}
