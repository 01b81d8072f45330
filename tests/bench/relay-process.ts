import { startLocalServices } from "@retrovane/local-services";

// A process of its own, so that its cost is the relay's alone.
const { address } = await startLocalServices();
process.send?.(address);
process.on("disconnect", () => process.exit());
