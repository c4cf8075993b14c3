import { onSignal } from '#main/lines/signal/signalWork.ts'

// Refreshes this computer's copy even while no screen shows the replies.
onSignal('quick_replies', async () => (await import('./quickRepliesService.ts')).quickRepliesService.state())
