/** A step that the service refuses was not undone. */
export const orFail = (run: () => Promise<boolean>) => async (): Promise<void> => {
  if (!(await run())) throw new Error('This did not reach the service.')
}
