/*
 * Renders rows as a list that is a single stop for the Tab key. If a controller comes from
 * context, the list uses that one and shows no toast itself; otherwise it makes a controller and
 * puts an undo toast beside the list.
 */
import './spine.css'
import { useContext, useReducer, useRef, type ReactNode } from 'react'

import { cx } from '#ui/cx.ts'
import { KeepPlace } from '#ui/list/KeepPlace.tsx'
import { RowBlocks } from '#ui/list/RowBlocks.tsx'
import { useRowStops } from '#ui/list/useRowStops.ts'

import type { DoneTiming } from './doneController.ts'
import { SpineDoneContext } from './spineDone.ts'
import { SpineUndoToast } from './SpineUndoToast.tsx'
import { useDoneState } from './useDoneState.ts'

/**
 * A hidden row can still be mounted. Leaving it out here keeps it from being a keyboard stop or a
 * row to hold the place by.
 */
const ROWS = '.kivo-row-blocks > :not([data-phase="hidden"])'

interface SpineListProps {
  children: ReactNode
  className?: string | undefined
  'aria-label': string
}

/**
 * These three props count only when the list makes its own controller; under a provider they are
 * ignored.
 */
export interface TimeSpineProps extends SpineListProps {
  /**
   * Read once, when the controller is made, so a later change has no effect. reduceMotion is
   * followed as it changes.
   */
  timing?: Partial<DoneTiming>
  toastPlacement?: 'fixed' | 'inline'
  reduceMotion?: boolean
}

/** A list in the order of time. Without a controller above it, it brings its own, with an undo toast. */
export function TimeSpine(props: TimeSpineProps) {
  return useContext(SpineDoneContext) ? <SpineList {...props} /> : <OwnSpine {...props} />
}

function SpineList({ children, className, 'aria-label': label }: SpineListProps) {
  const list = useRef<HTMLDivElement>(null)
  // Rows that are drawn later join the list's one stop for the Tab key.
  const [, onDrawn] = useReducer((count: number) => count + 1, 0)
  const stops = useRowStops(list, ROWS)
  return (
    <div ref={list} className={cx('kivo-spine', className)} role="list" aria-label={label} {...stops}>
      <KeepPlace list={list} rowSelector={ROWS}>
        <RowBlocks onDrawn={onDrawn}>{children}</RowBlocks>
      </KeepPlace>
    </div>
  )
}

function OwnSpine({ timing, toastPlacement = 'fixed', reduceMotion, ...list }: TimeSpineProps) {
  return (
    <SpineDoneContext value={useDoneState(timing, reduceMotion)}>
      <SpineList {...list} />
      <SpineUndoToast placement={toastPlacement} />
    </SpineDoneContext>
  )
}
