/*
 * Chooses among three views from the network state and the sign-in flow.
 */
import { useOnline } from '#ui/states/useOnline.ts'

import { GetStarted } from './GetStarted.tsx'
import { HandoffView } from './HandoffView.tsx'
import { OfflineStart } from './OfflineStart.tsx'
import { useSignInFlow, type SignInFlowOptions } from './useSignInFlow.ts'

/** What a signed-out person sees. */
export function GetStartedPage(options: SignInFlowOptions) {
  const online = useOnline()
  const flow = useSignInFlow(options)
  // Being offline goes before a handoff under way. The flow's hook runs above this return, so its
  // state outlasts the offline view.
  if (!online) return <OfflineStart onTryAgain={flow.look} />
  if (flow.waitsFor) return <HandoffView action={flow.waitsFor} onOpenAgain={flow.openAgain} onCancel={flow.cancel} />
  return <GetStarted starting={flow.starting} onStart={flow.start} />
}
