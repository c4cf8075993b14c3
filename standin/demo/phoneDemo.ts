/*
 * Supplies a demo entry with a link to a phone page and one action that flips whether the phone
 * service can be reached.
 */
import type { Telephony } from '#standin/calls/switch/telephony.ts'

import type { Demo } from './demo.ts'

export function phoneDemo(telephony: Telephony): Demo {
  return {
    title: 'Live calls',
    links: () => [{ label: 'Open an outside phone, to call in or be called', href: '/phone' }],
    actions: () => {
      // Read once for each list of actions, so label, new state and message agree.
      const reachable = telephony.isReachable()
      return [
        {
          label: reachable ? 'Cut off the phone service' : 'Restore the phone service',
          run: () => {
            telephony.setReachable(!reachable)
            return reachable ? 'Kivo can’t reach the phone service now.' : 'Kivo’s lines log in again by themselves.'
          },
        },
      ]
    },
  }
}
