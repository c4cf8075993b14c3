/*
 * Defines the icons for devices, connection and storage. All take the same imported drawing, so
 * only id and label differ here.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const DevicesIcon = pathIcon('devices', 'Your devices', undrawn)
export const LaptopIcon = pathIcon('laptop', 'Laptop', undrawn)
export const MonitorIcon = pathIcon('monitor', 'Computer', undrawn)
export const SmartphoneIcon = pathIcon('smartphone', 'Phone (device)', undrawn)
export const SmartphoneCheckIcon = pathIcon('smartphone-check', 'Approve phone', undrawn)
export const TabletIcon = pathIcon('tablet', 'Tablet', undrawn)
export const KeyboardIcon = pathIcon('keyboard', 'Keyboard shortcuts', undrawn)
/**
 * Only the Q and the C are capitals: by the naming test, `QRCodeIcon` would need the id
 * "q-r-code".
 */
export const QrCodeIcon = pathIcon('qr-code', 'QR code', undrawn)
export const WifiOffIcon = pathIcon('wifi-off', 'Offline', undrawn)
export const CloudIcon = pathIcon('cloud', 'Kivo servers', undrawn)
export const DatabaseIcon = pathIcon('database', 'Data', undrawn)
