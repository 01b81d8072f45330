/**
 * Types the one postject call that the Windows build makes.
 */
declare module "postject" {
  export function inject(
    programPath: string,
    resourceName: string,
    resource: Buffer,
    options: { sentinelFuse: string },
  ): Promise<void>;
}
