/** One cycle of the wind, sampled: frame i stands at i / samples of it. */
export interface WindSamples {
  samples: number
  /** x and y in px of the drawing, rotation in degrees, vertical scale. */
  leaf: readonly (readonly [x: number, y: number, rotation: number, flip: number])[]
  lines: Readonly<Record<string, readonly (readonly [dash: number, offset: number, opacity: number])[]>>
}

export function windWebKeyframes({ samples, leaf, lines }: WindSamples) {
  return {
    leaf: leaf.map(([x, y, rotation, flip], i) => ({
      offset: i / samples,
      transform: `translate(${x}px, ${y}px) rotate(${rotation}deg) scale(1, ${flip})`,
    })),
    lines: Object.fromEntries(
      Object.entries(lines).map(([id, frames]) => [
        id,
        frames.map(([dash, offset, opacity], i) => ({
          offset: i / samples,
          strokeDasharray: `${dash} 1000`,
          strokeDashoffset: `${offset}`,
          opacity,
        })),
      ]),
    ),
  }
}
