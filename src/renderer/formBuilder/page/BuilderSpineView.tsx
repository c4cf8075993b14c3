/*
 * Lays out the builder as a header above columns for the rail, the panel, the form and, when there
 * is one, the inspector. The contents of these columns arrive as ready nodes, and every choice
 * goes back through a callback, so the caller decides what a place or mode shows. The one thing
 * handled here is moving the focus to the panel when `reveals` grows.
 */
import './builder.css'
import { useEffect, useRef, type ReactNode } from 'react'

import type { Device } from '#shared/formspec/spans.ts'
import { cx } from '#ui/cx.ts'
import { ExternalLinkIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import {
  BackLink,
  DEVICES,
  PublishButton,
  ShareButton,
  UndoButtons,
  type PublishButtonProps,
  type UndoButtonsProps,
} from './BuilderControls.tsx'
import { BuilderRail } from './BuilderRail.tsx'
import { railItem, type RailKey } from './rail.ts'

/**
 * Includes the props of the undo and publish buttons, so that `Header` can spread its own props
 * into both.
 */
interface BuilderSpineViewProps extends UndoButtonsProps, PublishButtonProps {
  title: string
  live: boolean
  /**
   * The text is shown either way; 'attention' adds a dot that carries the same text as its label.
   */
  status: { text: string; dot: 'attention' | null }
  /** Given while the draft couldn't be stored. */
  onRetrySave: (() => void) | null
  onBack: () => void
  rail: RailKey
  onRail: (rail: RailKey) => void
  mode: 'edit' | 'preview'
  onMode: (mode: 'edit' | 'preview') => void
  device: Device
  onDevice: (device: Device) => void
  onOpenInBrowser: () => void
  onShare: () => void
  panel: ReactNode
  /** Grows when the focus is to go to the panel. */
  reveals: number
  problems: number
  canvasTop: ReactNode
  canvas: ReactNode
  inspector: ReactNode
  children: ReactNode
}

/**
 * `as const` keeps the values as the literals 'edit' and 'preview', which `onMode` asks for;
 * widened to string they wouldn't fit.
 */
const MODES = [
  { value: 'edit', label: 'Edit' },
  { value: 'preview', label: 'Preview' },
] as const

/**
 * The switch between editing and preview appears at the questions place only, since the caller
 * shows the client's form at the other places whatever the mode is.
 */
function Header(props: BuilderSpineViewProps) {
  const { status } = props
  return (
    <header className="kivo-builder__header">
      <BackLink onBack={props.onBack} />
      <div className="kivo-builder__identity">
        <h1>{props.title}</h1>
        <p role="status">
          {status.dot && <StatusDot tone={status.dot} label={status.text} />}
          {props.live ? 'Live' : 'Draft'} · {status.text}
          {props.onRetrySave && <LinkButton onClick={props.onRetrySave}>Try again</LinkButton>}
        </p>
      </div>
      {props.rail === 'questions' && (
        <SegmentedControl aria-label="Edit or preview" options={MODES} value={props.mode} onChange={props.onMode} />
      )}
      <div className="kivo-builder__actions">
        <UndoButtons {...props} />
        <ShareButton onShare={props.onShare} />
        <PublishButton {...props} />
      </div>
    </header>
  )
}

/** The builder's layout: the rail, the chosen place's panel, the form, and the selected question beside it. */
export function BuilderSpineView(props: BuilderSpineViewProps) {
  // A falsy `inspector` drops both its column and the class that makes room for it. The width bar
  // follows the client's form: rail 'design' with mode 'edit' shows it, rail 'questions' with mode
  // 'edit' doesn't.
  const { rail, mode, inspector, reveals } = props
  const { title, lede } = railItem(rail)
  const panel = useRef<HTMLElement>(null)
  // `reveals` is a counter and not a flag, so going from 1 to 2 moves the focus again even if the
  // same panel stays up. At 0 the focus is left where it is. The panel can take it only because of
  // its `tabIndex` of -1.
  useEffect(() => {
    if (reveals > 0) panel.current?.focus()
  }, [reveals])
  return (
    <div className="kivo-builder">
      <Header {...props} />
      <div className={cx('kivo-builder__columns', inspector && 'kivo-builder__columns--inspector')}>
        <BuilderRail rail={rail} onRail={props.onRail} problems={props.problems} />
        <aside
          ref={panel}
          className="kivo-builder__panel"
          data-wide={rail !== 'questions'}
          aria-label={title}
          tabIndex={-1}
        >
          <h2 className="kivo-text-heading">{title}</h2>
          <p className="kivo-text-quiet kivo-builder__panel-lede">{lede}</p>
          {props.panel}
        </aside>
        <section className="kivo-builder__form" aria-label="Form" tabIndex={-1}>
          {(rail !== 'questions' || mode === 'preview') && (
            <div className="kivo-builder__view-bar">
              <SegmentedControl aria-label="Width" options={DEVICES} value={props.device} onChange={props.onDevice} />
              <LinkButton icon={<ExternalLinkIcon size={14} />} onClick={props.onOpenInBrowser}>
                Open in your browser
              </LinkButton>
            </div>
          )}
          {props.canvasTop}
          {props.canvas}
        </section>
        {inspector && (
          <aside className="kivo-builder__inspector" aria-label="This question" tabIndex={-1}>
            {inspector}
          </aside>
        )}
      </div>
      {props.children}
    </div>
  )
}
