/*
 * Builds the icons for settings, plans, automation and panels from the same two paths. What a call
 * adds beyond the paths reaches createKivoIcon through pathIcon's rest parameter.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const SettingsIcon = pathIcon('settings', 'Settings', undrawn)
export const SlidersIcon = pathIcon('sliders', 'Adjust / advanced', undrawn)
export const PaletteIcon = pathIcon('palette', 'Theme / brand', undrawn)
export const LayersIcon = pathIcon('layers', 'Plan', undrawn)
export const CreditCardIcon = pathIcon('credit-card', 'Payment card', undrawn)
export const GaugeIcon = pathIcon('gauge', 'Usage', undrawn)
export const BranchIcon = pathIcon('branch', 'Logic / route', undrawn)
export const WorkflowIcon = pathIcon('workflow', 'Automation', undrawn)
export const WindowIcon = pathIcon('window', 'App page', undrawn)
/**
 * Both panel icons are tied to a side, so they carry mirrorRtl, on a copy that leaves the shared
 * object unchanged.
 */
export const SidebarIcon = pathIcon('sidebar', 'Sidebar / left panel', { ...undrawn, mirrorRtl: true })
export const PanelRightIcon = pathIcon('panel-right', 'Right panel', { ...undrawn, mirrorRtl: true })
