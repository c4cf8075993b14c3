import { use, type ComponentType } from 'react'

export type Preloadable<Props> = ComponentType<Props> & { preload: () => void }

/** Long enough for the error boundary to have shown the failure. */
const FORGET_FAILURE_MS = 500

/** Like React's `lazy`, but for a named export, and a component that was preloaded renders without suspending. */
export function onFirstUse<Module, Props extends object>(
  load: () => Promise<Module>,
  pick: (module: Module) => ComponentType<Props>,
): Preloadable<Props> {
  let loading: Promise<ComponentType<Props>> | undefined

  function start() {
    if (loading) return loading
    const promise = load().then(pick)
    promise.then(
      // `use` reads a promise that carries these two fields synchronously.
      (value) => void Object.assign(promise, { status: 'fulfilled', value }),
      () => {
        // The failure reaches the error boundary when the component renders. The boundary's "Try again" then loads anew.
        window.setTimeout(() => (loading = undefined), FORGET_FAILURE_MS)
      },
    )
    return (loading = promise)
  }

  function OnFirstUse(props: Props) {
    const Loaded = use(start())
    return <Loaded {...props} />
  }
  return Object.assign(OnFirstUse, { preload: () => void start() })
}
