/*
 * Catches errors thrown while its children render and puts a start view in their place. The broken
 * flag alone decides which of the two is drawn, and the button clears it, which mounts the
 * children afresh. If they throw again, the message simply returns.
 */
import { Component, type ReactNode } from 'react'

import { OPENED_BY_KEYS } from '#renderer/frame/recovery/openedByKeys.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { KivoMarkIcon } from '#ui/icons/icons.ts'

import { StartView } from './StartView.tsx'

/** The outermost error boundary: shows a message and a way on, never an empty window. */
export class AppGuard extends Component<{ children: ReactNode }, { broken: boolean }> {
  override state = { broken: false }

  /**
   * React calls this with the error and merges the result into the state before it renders again.
   */
  static getDerivedStateFromError() {
    return { broken: true }
  }

  override render() {
    if (!this.state.broken) return this.props.children
    return (
      <StartView
        picture={<KivoMarkIcon variant="filled" size={44} />}
        title="Kivo stopped working"
        text={`Your ${OPENED_BY_KEYS} are safe. If it happens again, quit Kivo and open it anew.`}
        announced
      >
        <ActionButton look="filled" onClick={() => this.setState({ broken: false })}>
          Try again
        </ActionButton>
      </StartView>
    )
  }
}
