/*
 * Picks the icon by the kind that deviceKind reads from the platform; ICONS needs a key for each
 * kind.
 */
import { deviceKind } from '#shared/account/devices.ts'
import { DevicesIcon, LaptopIcon, SmartphoneIcon } from '#ui/icons/icons.ts'

const ICONS = { computer: LaptopIcon, phone: SmartphoneIcon, device: DevicesIcon }

export function DeviceIcon({ platform }: { platform: string | null | undefined }) {
  const Icon = ICONS[deviceKind(platform)]
  return <Icon size={20} />
}
