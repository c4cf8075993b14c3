import { createRouter } from './router.ts'

const router = createRouter([])
console.log(await router.listen(5180))
