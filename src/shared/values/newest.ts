declare const wasReadFirst: unique symbol

/**
 * A record that the service stores whole, changed from what it held a moment ago. `changeNewest` makes it, so a save can't
 * send the copy that a page read when it opened, and undo what a colleague has changed since.
 */
export type Newest<Value> = Value & { readonly [wasReadFirst]: true }

/** The same change in another form, such as that in which it is stored. */
export const mapNewest = <Value, Made>(newest: Newest<Value>, make: (value: Newest<Value>) => Made): Newest<Made> =>
  make(newest) as Newest<Made>
