export interface Ratio {
  what: string
  atLeast?: number
  atMost?: number
  measure: () => Promise<number>
}

/** At 60 frames a second. */
export const FRAME_MS = 1000 / 60

export const median = (all: number[]) => all.toSorted((a, b) => a - b)[Math.floor(all.length / 2)] ?? Number.NaN

/** For figures that come from one run, which the first of them starts. */
export function figuresOf<Figures extends object>(measureAll: () => Promise<Figures>) {
  let measured: Promise<Figures> | undefined
  return (name: keyof Figures) => async () => (await (measured ??= measureAll()))[name]
}

/** What it gives back, if anything, is run after the clock has stopped. */
type Job = () => void | CleanUp | Promise<void | CleanUp>
type CleanUp = () => void | Promise<void>

/** The median time of each of two jobs, in milliseconds. They take turns, so that a busy moment hits both. */
export function sideBySide(rounds: number, one: Job, other: Job): Promise<[one: number, other: number]> {
  return mediansOf(rounds, timeOf(one), timeOf(other))
}

const timeOf = (job: Job) => async () => {
  const start = performance.now()
  const cleanUp = await job()
  const took = performance.now() - start
  await cleanUp?.()
  return took
}

type Measure = () => Promise<number>

/** For jobs that tell the time themselves. */
export async function mediansOf(rounds: number, one: Measure, other: Measure): Promise<[one: number, other: number]> {
  const times: [number[], number[]] = [[], []]
  for (let round = 0; round <= rounds; round++)
    for (const [index, measure] of [one, other].entries()) {
      const took = await measure()
      // The first round only warms up.
      if (round > 0) times[index]?.push(took)
    }
  return [median(times[0]), median(times[1])]
}
