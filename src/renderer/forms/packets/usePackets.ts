import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** The list costs a request for each packet, so it is read once for each page or sheet that opens. */
export const usePackets = () => useLoad({ key: ['forms', 'packets'], load: () => window.kivo.formsPackets.list() })

export const usePacketForms = () =>
  useLoad({ key: ['forms', 'packetForms'], load: () => window.kivo.formsPackets.forms() })
