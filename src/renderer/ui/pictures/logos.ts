export { default as logoHorizontal } from './logo-horizontal.svg?no-inline'
export { default as logoSmall } from './logo-small.svg?no-inline'
export { default as logoVertical } from './logo-vertical.svg?no-inline'
