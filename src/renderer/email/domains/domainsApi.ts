import type { KivoBridge } from '#shared/ipcChannels/index.ts'

/** What the own-domain screens ask of the main process. */
export type DomainsApi = KivoBridge['emailDomains']
