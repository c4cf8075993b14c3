/*
 * Builds the icons for places, the web and the app's own marks, with one pair of paths for them
 * all. There is no solid part among these, so pathIcon makes each outline from a single stroked
 * path.
 */
import { pathIcon } from './pathIcon.ts'
import { undrawn } from './undrawn.ts'

export const HomeIcon = pathIcon('home', 'Home', undrawn)
export const BuildingIcon = pathIcon('building', 'Practice', undrawn)
export const DoorClosedIcon = pathIcon('door-closed', 'Closed', undrawn)
export const DoorOpenIcon = pathIcon('door-open', 'Line open', undrawn)
export const GlobeIcon = pathIcon('globe', 'Website', undrawn)
export const GlobeCheckIcon = pathIcon('globe-check', 'Domain connected', undrawn)
export const MapPinIcon = pathIcon('map-pin', 'Address / location', undrawn)
export const KivoMarkIcon = pathIcon('kivo-mark', 'Kivo mark', undrawn)
export const AiIcon = pathIcon('ai', 'AI', undrawn)
