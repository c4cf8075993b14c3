import { onSignal } from '#main/lines/signal/signalWork.ts'

onSignal('fax', async (frame) => (await import('./faxService.ts')).faxService.showNotice(frame))
