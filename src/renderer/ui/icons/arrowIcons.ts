/*
 * Defines the arrow, chevron and transfer icons as path data on a 24 by 24 grid. Each has an
 * outline, drawn as centre lines that get their width from the stroke, and a filled form, drawn as
 * closed contours. The two are separate drawings, so a change to one has to be made in the other
 * by hand. Icons that point along the reading direction set `mirrorRtl`, and a few add a motion
 * from the motion modules.
 */
import { refreshMotion, downloadMotion, uploadMotion } from './motions/flowMotions.ts'
import { sendMotion } from './motions/movingMotions.ts'
import { pathIcon } from './pathIcon.ts'

/**
 * The shaft runs from y 4.5 to 19.5 and the head's middle point is also (12, 19.5), so the strokes
 * meet at the tip. The filled shaft is 1.24 units wide before the stroke that `createKivoIcon`
 * adds around it; with a stroke of 1.75 it comes to 2.99.
 */
export const ArrowDownIcon = pathIcon('arrow-down', 'Move down', {
  outline: 'M12 4.5v15M6 13.5l6 6 6-6',
  filled: 'M12.63 17.99l-.01-13.49h-1.24l-.01 13.49-4.93-4.93-.88 .88 6.44 6.44 6.44-6.44-.88-.88z',
})

export const ArrowLeftIcon = pathIcon('arrow-left', 'Back (Android, web)', {
  outline: 'M19.5 12h-15M10.5 6l-6 6 6 6',
  filled: 'M6.01 11.38l4.93-4.94-.88-.88-6.44 6.44 6.44 6.44 .88-.88-4.93-4.93 13.49-.01v-1.24z',
  mirrorRtl: true,
})

/**
 * Turning the outline by 180° about (12, 12) gives the same outline: the upper arrow at y 8
 * becomes the lower one at y 16. Mirrored, it would still show one arrow each way, so it goes
 * without `mirrorRtl`.
 */
export const ArrowLeftRightIcon = pathIcon('arrow-left-right', 'Swap / switch', {
  outline: 'M4.5 8h15M15.5 4l4 4-4 4M19.5 16h-15M8.5 12l-4 4 4 4',
  filled:
    'M20.38 8l-4.44-4.44-.88 .88 2.93 2.93h-13.49v1.25l13.49 .01-2.93 2.93 .88 .88zM6.01 15.38l2.93-2.94-.88-.88-4.44 4.44 4.44 4.44 .88-.88-2.93-2.93h13.49v-1.25z',
})

export const ArrowRightIcon = pathIcon('arrow-right', 'Go / then', {
  outline: 'M4.5 12h15M13.5 6l6 6-6 6',
  filled: 'M20.38 12l-6.44-6.44-.88 .88 4.93 4.93-13.49 .01v1.24l13.49 .01-4.93 4.93 .88 .88z',
  mirrorRtl: true,
})

export const ArrowUpIcon = pathIcon('arrow-up', 'Move up', {
  outline: 'M12 19.5v-15M6 10.5l6-6 6 6',
  filled: 'M12 3.62l-6.44 6.44 .88 .88 4.93-4.93 .01 13.49h1.24l.01-13.49 4.93 4.93 .88-.88z',
})

export const ChevronDownIcon = pathIcon('chevron-down', 'Expand / open menu', {
  outline: 'M6 9l6 6 6-6',
  filled: 'M12 14.12l-5.56-5.56-.88 .88 6.44 6.44 6.44-6.44-.88-.88z',
})

/**
 * Mirrored about x 12, the points (15, 6), (9, 12), (15, 18) become those of `ChevronRightIcon`.
 * Choose between the two by meaning, since both are marked for mirroring.
 */
export const ChevronLeftIcon = pathIcon('chevron-left', 'Back / previous', {
  outline: 'M15 6l-6 6 6 6',
  filled: 'M9.88 12l5.56-5.56-.88-.88-6.44 6.44 6.44 6.44 .88-.88z',
  mirrorRtl: true,
})

export const ChevronRightIcon = pathIcon('chevron-right', 'Opens / next', {
  outline: 'M9 6l6 6-6 6',
  filled: 'M15.88 12l-6.44-6.44-.88 .88 5.56 5.56-5.56 5.56 .88 .88z',
  mirrorRtl: true,
})

export const ChevronUpIcon = pathIcon('chevron-up', 'Collapse', {
  outline: 'M6 15l6-6 6 6',
  filled: 'M12 8.12l-6.44 6.44 .88 .88 5.56-5.56 5.56 5.56 .88-.88z',
})

/**
 * The second chevron is the first moved 6.5 units to the right, in the outline and in the filled
 * form alike. Keep that distance equal when moving either.
 */
export const ChevronsRightIcon = pathIcon('chevrons-right', 'Next year', {
  outline: 'M6.25 6.5l5.5 5.5-5.5 5.5M12.75 6.5l5.5 5.5-5.5 5.5',
  filled:
    'M12.63 12l-5.94-5.94-.88 .88 5.06 5.06-5.06 5.06 .88 .88zM19.13 12l-5.94-5.94-.88 .88 5.06 5.06-5.06 5.06 .88 .88z',
  mirrorRtl: true,
})

/**
 * The frame stops at (10.5, 5) and (19, 13.5), leaving its upper right corner open for the arrow
 * that ends at (20, 4).
 */
export const ExternalLinkIcon = pathIcon('external-link', 'Opens elsewhere', {
  outline: 'M10.5 5H7a3 3 0 0 0-3 3v9a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-3.5M14.5 4H20v5.5M20 4l-8.5 8.5',
  filled:
    'M14.5 3.75h5.75v5.75h-.5v-4.9l-8.07 8.08-.36-.36 8.08-8.07h-4.9zM11.67 5a3 3 0 0 0 1.43 1.65l-3.72 3.73a3 3 0 0 0 0 4.24 3 3 0 0 0 4.24 0l3.73-3.72a3 3 0 0 0 1.65 1.43v4.67a3 3 0 0 1-3 3h-9a3 3 0 0 1-3-3v-9a3 3 0 0 1 3-3z',
  mirrorRtl: true,
})

/**
 * The arrow points right here and in `LogOutIcon` too. What tells them apart is the frame: open on
 * the left here, so the arrow goes in, and open on the right there, so it comes out.
 */
export const LogInIcon = pathIcon('log-in', 'Sign in', {
  outline: 'M13.5 4H17a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-3.5M4 12h10.5M10.5 8l4 4-4 4',
  filled:
    'M12 4h5a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-5a3 3 0 0 1-2.34-1.12 3 3 0 0 0 2.96-.76l4-4a3 3 0 0 0 0-4.24l-4-4a3 3 0 0 0-2.96-.76 3 3 0 0 1 2.34-1.12zM10.68 7.82l4.17 4.18-4.17 4.18-.36-.36 3.58-3.57h-9.9v-.5h9.9l-3.58-3.57z',
  mirrorRtl: true,
})

export const LogOutIcon = pathIcon('log-out', 'Sign out', {
  outline: 'M10.5 4H7a3 3 0 0 0-3 3v10a3 3 0 0 0 3 3h3.5M9.5 12H20M16 8l4 4-4 4',
  filled:
    'M7 4h4a3 3 0 0 1 2.81 1.95 3 3 0 0 0-.64 3.05h-3.67a3 3 0 0 0-3 3 3 3 0 0 0 3 3h3.67a3 3 0 0 0 .64 3.05 3 3 0 0 1-2.81 1.95h-4a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3zM16.18 7.82l4.17 4.18-4.17 4.18-.36-.36 3.58-3.57h-9.9v-.5h9.9l-3.58-3.57z',
  mirrorRtl: true,
})

/**
 * The arc has radius 5.25 and ends 10.5 units lower, which makes it exactly half a circle. The
 * outline is the mirror image of `UndoIcon` about x 12, so edit the two as a pair.
 */
export const RedoIcon = pathIcon('redo', 'Redo', {
  outline: 'M15.5 4.5L20 9l-4.5 4.5M20 9H9.5a5.25 5.25 0 0 0 0 10.5H15',
  filled:
    'M20.88 9l-4.94-4.94-.88 .88 3.43 3.43-8.99 .01q-2.43-.01-4.15 1.72-1.72 1.72-1.72 4.15 0 2.43 1.72 4.15 1.72 1.73 4.15 1.73h5.5v-1.25h-5.5q-1.92 0-3.27-1.36-1.36-1.35-1.36-3.27 0-1.92 1.36-3.27 1.35-1.36 3.27-1.36l8.99 .01-3.43 3.43 .88 .88z',
  mirrorRtl: true,
})

export const UndoIcon = pathIcon('undo', 'Undo', {
  outline: 'M8.5 4.5L4 9l4.5 4.5M4 9h10.5a5.25 5.25 0 0 1 0 10.5H9',
  filled:
    'M5.51 8.38l3.43-3.44-.88-.88-4.94 4.94 4.94 4.94 .88-.88-3.43-3.44 8.99 .01q1.92-.01 3.27 1.35 1.36 1.35 1.36 3.27 0 1.92-1.36 3.27-1.35 1.36-3.27 1.36h-5.5v1.25h5.5q2.43 0 4.15-1.73 1.73-1.72 1.73-4.15 0-2.43-1.73-4.15-1.72-1.72-4.15-1.72z',
  mirrorRtl: true,
})

/**
 * The head lists two points after one `L`, which draws two lines: (9.5, 6) to the tip at (4,
 * 11.5), then on to (9.5, 17).
 */
export const ReplyIcon = pathIcon('reply', 'Reply', {
  outline: 'M9.5 6L4 11.5 9.5 17M4 11.5h9a7 7 0 0 1 7 7v.5',
  filled:
    'M4 11.5l6-6v5.38l3-.01q3.16 .01 5.39 2.24 2.23 2.23 2.23 5.39v.5h-1.25v-.5q0-2.64-1.86-4.51-1.87-1.87-4.51-1.87l-3 .01v5.37z',
  mirrorRtl: true,
})

/**
 * The second arc and head are the first turned by 180° about the centre: (20, 4.5) becomes (4,
 * 19.5). While animated, the motion's own nodes are drawn instead of these paths, so check that
 * drawing as well after a change.
 */
export const RefreshIcon = pathIcon('refresh', 'Refresh / sync', {
  outline: 'M4.3 8.7A8.38 8.38 0 0 1 20 9.5M20 4.5v5h-5M19.7 15.3A8.38 8.38 0 0 1 4 14.5M4 19.5v-5h5',
  filled:
    'M7.24 4.36q-2.4 1.5-3.51 4.09l1.14 .5q.96-2.24 3.03-3.53 2.07-1.29 4.5-1.16 2.43 .12 4.35 1.61 1.58 1.22 2.35 3.01l-4.1-.01v1.26l5.63-.01v-5.62h-1.25v2.31q-.77-1.08-1.86-1.93-2.24-1.73-5.06-1.87-2.82-.15-5.22 1.35zM3.38 13.88v5.62h1.25v-2.31q.76 1.08 1.85 1.93 2.24 1.73 5.06 1.87 2.82 .15 5.22-1.35 2.4-1.5 3.51-4.09l-1.14-.5q-.96 2.24-3.03 3.53-2.07 1.29-4.5 1.16-2.43-.12-4.35-1.61-1.58-1.22-2.35-3l4.1-.01v-1.24z',
  animated: refreshMotion,
})

/**
 * The large-arc flag sends the curve the long way round between two points just 5 units apart,
 * which leaves the gap on the left. `M12 12h0` has no length and shows as a dot only through the
 * round line caps.
 */
export const ResetIcon = pathIcon('reset', 'Reset to default', {
  outline: 'M4 14.5a8.38 8.38 0 1 0 0-5M4 4.5v5h5M12 12h0M11.3 12a.7 .7 0 1 0 1.4 0a.7 .7 0 1 0-1.4 0z',
  filled:
    'M4.6 14.31q1.18 3.79 4.95 5.05 3.76 1.25 6.98-1.07 3.22-2.32 3.22-6.29 0-3.97-3.22-6.29-3.22-2.32-6.98-1.07-3.35 1.12-4.66 4.24l4.11-.01v1.26l-5.62-.01v-5.62h1.25v2.25q1.58-2.31 4.52-3.29 4.37-1.46 8.11 1.24 3.74 2.69 3.74 7.3 0 4.61-3.74 7.3-3.74 2.7-8.11 1.24-4.37-1.45-5.75-5.85zM12 13.4a1.4 1.4 0 0 1-1.4-1.4 1.4 1.4 0 0 1 1.4-1.4 1.4 1.4 0 0 1 1.4 1.4 1.4 1.4 0 0 1-1.4 1.4z',
})

/**
 * The outline is the arc and head of `ResetIcon` mirrored about x 12, without the dot in the
 * middle.
 */
export const RetryIcon = pathIcon('retry', 'Try again', {
  outline: 'M20 14.5a8.38 8.38 0 1 1 0-5M20 4.5v5h-5',
  filled:
    'M14.85 20.54q4.37-1.45 5.75-5.85l-1.2-.38q-1.18 3.79-4.95 5.05-3.76 1.25-6.98-1.07-3.22-2.32-3.22-6.29 0-3.97 3.22-6.29 3.22-2.32 6.98-1.07 3.35 1.12 4.66 4.24l-4.11-.01v1.26l5.63-.01v-5.62h-1.25v2.25q-1.59-2.31-4.53-3.29-4.37-1.46-8.11 1.24-3.74 2.69-3.74 7.3 0 4.61 3.74 7.3 3.74 2.7 8.11 1.24z',
})

/**
 * The box is open at the top from x 8.5 to 15.5, so the shaft at x 12 passes through without
 * touching its edge.
 */
export const ShareIcon = pathIcon('share', 'Share (iOS)', {
  outline:
    'M8.5 10H7.75A2.75 2.75 0 0 0 5 12.75v5a2.75 2.75 0 0 0 2.75 2.75h8.5A2.75 2.75 0 0 0 19 17.75v-5A2.75 2.75 0 0 0 16.25 10h-.75M12 14.75V3.5M8 7.5l4-4 4 4',
  filled:
    'M7.73 7.23l4.27-4.26 4.27 4.26-.54 .54-3.36-3.36 .01 9.84h-.76l.01-9.84-3.36 3.36zM9 14.25v-4.25h-1.25a2.75 2.75 0 0 0-2.75 2.75v5a2.75 2.75 0 0 0 2.75 2.75h8.5a2.75 2.75 0 0 0 2.75-2.75v-5a2.75 2.75 0 0 0-2.75-2.75h-1.25v4.25a3 3 0 0 1-3 3 3 3 0 0 1-3-3z',
})

/**
 * The tray below the arrow is the same path text as in `UploadIcon`, in both forms. Change them
 * together, or the pair no longer lines up.
 */
export const DownloadIcon = pathIcon('download', 'Download', {
  outline: 'M12 4v11M7.5 10.5L12 15l4.5-4.5M4.5 15.75V17a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-1.25',
  filled:
    'M7 10.25l5 5 5-5h-3.25v-6.25h-3.5v6.25zM5 15.75v1.25q0 1.04 .73 1.77 .73 .73 1.77 .73h9q1.04 0 1.77-.73 .73-.73 .73-1.77v-1.25h1v1.25q0 1.45-1.03 2.47-1.02 1.03-2.47 1.03h-9q-1.45 0-2.47-1.03-1.03-1.02-1.03-2.47v-1.25z',
  animated: downloadMotion,
})

export const UploadIcon = pathIcon('upload', 'Upload', {
  outline: 'M12 15V4M7.5 8.5L12 4l4.5 4.5M4.5 15.75V17a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3v-1.25',
  filled:
    'M7 8.75l5-5 5 5h-3.25v6.25h-3.5v-6.25zM5 15.75v1.25q0 1.04 .73 1.77 .73 .73 1.77 .73h9q1.04 0 1.77-.73 .73-.73 .73-1.77v-1.25h1v1.25q0 1.45-1.03 2.47-1.02 1.03-2.47 1.03h-9q-1.45 0-2.47-1.03-1.03-1.02-1.03-2.47v-1.25z',
  animated: uploadMotion,
})

/**
 * The fold starts at (10.5, 13.5), the inner corner of the outline. A line would vanish in a solid
 * shape, so the filled form cuts a round-ended slot along the fold instead.
 */
export const SendIcon = pathIcon('send', 'Send', {
  outline: 'M20.5 3.5L3.5 9.75l7 3.75 3.75 7zM10.5 13.5l4-4',
  filled: 'M3.5 9.75l17-6.25-6.25 17-2.99-5.57 4.59-4.58a1.55 1.55 0 0 0 0-2.2 1.55 1.55 0 0 0-2.2 0l-4.58 4.59z',
  animated: sendMotion,
  mirrorRtl: true,
})
