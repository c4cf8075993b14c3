/*
 * Turns an icon definition into a React component that carries its own id, label and abilities as
 * static properties. On each render it picks one drawing, in the order motion, filled, outline,
 * and a stroke to suit it. The caller's remaining attributes are spread last, so they override the
 * defaults.
 */
import type { ComponentProps } from 'react'

import { type IconNode, renderIconNode } from './iconNode.ts'
import { autoStroke, filledStroke, type IconSize } from './iconStroke.ts'

import './kivoIcon.css'

export interface IconMotion {
  motion: 'draw' | 'pop' | 'swap' | 'nudge' | 'ring' | 'send' | 'fill' | 'twinkle' | 'flow' | 'spin' | 'pulse' | 'wave'
  /** Runs without end while shown; otherwise it plays once and rests. */
  loop: boolean
  /** The state that the motion starts from. */
  from?: 'check' | 'eye' | 'unlock' | 'menu'
  /**
   * Put into a `<style>` element inside the SVG, and only while the icon is animated.
   */
  css: string
  nodes: readonly IconNode[]
}

export interface IconDefinition {
  id: string
  name: string
  label: string
  outline: readonly IconNode[]
  filled?: readonly IconNode[]
  animated?: IconMotion
  mirrorRtl?: boolean
}

export interface KivoIconProps extends Omit<ComponentProps<'svg'>, 'children'> {
  size?: IconSize
  variant?: 'outline' | 'filled'
  /** The accessible name. Without it the icon is decoration. */
  title?: string | undefined
  animated?: boolean
  /** Holds the motion where it is. */
  paused?: boolean
}

/* @__NO_SIDE_EFFECTS__ */
export function createKivoIcon({ id, name, label, outline, filled, animated: motion, mirrorRtl }: IconDefinition) {
  const ownClasses = `ki-icon ki-icon-${id}${mirrorRtl ? ' ki-icon-mirror-rtl' : ''}`

  function KivoIcon({
    size = 24,
    variant = 'outline',
    strokeWidth,
    title,
    animated = false,
    paused = false,
    className,
    style,
    ...others
  }: KivoIconProps) {
    // An icon without a motion ignores `animated` and stays as it is.
    const moving = animated ? motion : undefined
    // A running motion wins over `filled`. Without a filled drawing, the icon falls back to the
    // outline together with the outline's stroke.
    const solid = variant === 'filled' && !moving ? filled : undefined
    // Only a number counts as a stroke of its own; a string such as "2" gets the automatic width.
    const ownStroke = typeof strokeWidth === 'number' ? strokeWidth : autoStroke(size)
    // Comes after the caller's style, so `paused` wins over a `--ki-play` set there.
    const held = { ...style, '--ki-play': 'paused' }
    return (
      <svg
        xmlns="http://www.w3.org/2000/svg"
        width={size}
        height={size}
        viewBox="0 0 24 24"
        fill={solid ? 'currentColor' : 'none'}
        stroke="currentColor"
        strokeWidth={solid ? filledStroke(size) : ownStroke}
        strokeLinecap="round"
        strokeLinejoin="round"
        className={className ? `${ownClasses} ${className}` : ownClasses}
        style={paused ? held : style}
        {...(title ? { role: 'img' } : { 'aria-hidden': true, focusable: false })}
        {...others}
      >
        {title ? <title>{title}</title> : null}
        {moving ? <style>{moving.css}</style> : null}
        {renderIconNode(moving?.nodes ?? solid ?? outline)}
      </svg>
    )
  }

  // Readable without rendering, which lets a list of icons filter by `hasAnimation` or show
  // labels.
  return Object.assign(KivoIcon, {
    displayName: name,
    iconId: id,
    label,
    hasFilled: filled !== undefined,
    hasAnimation: motion !== undefined,
  })
}

export type KivoIcon = ReturnType<typeof createKivoIcon>
