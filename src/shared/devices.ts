/** How the service calls computers; phones carry the name of their own system. */
export const DESKTOP_PLATFORM = 'desktop'
