import { onSignal } from '#main/lines/signal/signalRegistry.ts'

// Refreshes this computer's copy even while no screen shows the replies.
onSignal('quick_replies', {
  run: async () => (await import('./quickRepliesService.ts')).quickRepliesService.refresh(),
  event: () => ({ type: 'quick-replies' }),
})
