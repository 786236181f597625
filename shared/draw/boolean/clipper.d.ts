declare module 'clipper-lib' {
  interface IntPoint {
    X: number
    Y: number
  }
  class Clipper {
    AddPaths(paths: readonly (readonly IntPoint[])[], type: number, isClosed: boolean): boolean
    Execute(operation: number, solution: IntPoint[][], subjects: number, clips: number): boolean
  }
  const library: {
    Clipper: typeof Clipper
    ClipType: Record<'ctIntersection' | 'ctUnion' | 'ctDifference' | 'ctXor', number>
    PolyType: Record<'ptSubject' | 'ptClip', number>
    PolyFillType: Record<'pftEvenOdd' | 'pftNonZero', number>
  }
  export default library
}
