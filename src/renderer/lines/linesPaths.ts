/** The lines page with that fax number open. */
export const faxNumberPath = (id: string): string => `/lines?fax=number&id=${encodeURIComponent(id)}`

/** The lines page with that request to bring a number in open. */
export const transferPath = (portId: string): string => `/lines?transfer=${encodeURIComponent(portId)}`
