/** Vitest reporter that ends the output with a single line, which is easy to parse. */
export default class CountReporter {
  onTestRunEnd(modules, unhandledErrors) {
    const tests = modules.flatMap((module) => [...module.children.allTests()]);
    const count = (state) => tests.filter((test) => test.result().state === state).length;
    const broken = modules.filter(
      (module) => module.state() === 'failed' && module.errors().length > 0,
    ).length;
    console.log(`\n${count('passed')} passed, ${count('failed') + broken + unhandledErrors.length} failed`);
  }
}
