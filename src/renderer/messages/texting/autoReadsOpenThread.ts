/** A window in the tray or behind another may still count as visible, so it must have the focus too. */
export const isBeingLookedAt = (): boolean => document.visibilityState === 'visible' && document.hasFocus()

/** Whether an open thread is marked read now. */
export const autoReadsOpenThread = (unread: number): boolean => unread > 0 && isBeingLookedAt()
