import { appendFileSync } from 'node:fs'
import type { Reporter, TestCase } from 'vitest/node'

/** Notes which tests failed first and then passed, and where: most are a race, and not always the test's own. */
export default class SecondTries implements Reporter {
  onTestCaseResult(test: TestCase) {
    if (!test.diagnostic()?.flaky) return
    const { message = '', stacks = [] } = test.result().errors?.[0] ?? {}
    const line = stacks.find(({ file }) => file === test.module.moduleId)?.line
    const tried = `${test.module.relativeModuleId}${line ? `:${line}` : ''} > ${test.fullName}`
    appendFileSync(process.env.VELMO_SECOND_TRIES!, `${tried}\n  ${message.split('\n')[0]}\n`)
  }
}
